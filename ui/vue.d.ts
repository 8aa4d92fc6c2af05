// For tools that read no components, such as Oxlint: what a .vue file gives.
declare module '*.vue' {
  import type { Component } from 'vue'
  const component: Component
  export default component
}
