// For ESLint only (tsconfig.lint.json): what a .vue file gives. vue-tsc reads the files themselves.
declare module '*.vue' {
  import type { Component } from 'vue'
  const component: Component
  export default component
}
