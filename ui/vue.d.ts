// Tells tools that don't read .vue files what such a file gives; the compiler reads the files themselves.
declare module '*.vue' {
  import type { Component } from 'vue'
  const component: Component
  export default component
}
