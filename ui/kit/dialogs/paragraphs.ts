// What a dialog says: a text, a list of paragraphs, or a piece of rendered content.
import { h, isVNode, type Component, type FunctionalComponent, type VNode } from 'vue'

export type Description = string | readonly string[] | VNode | Component

export const Paragraphs: FunctionalComponent<{ content: Description }> = ({ content }) => {
  if (typeof content === 'string') return h('p', content)
  if (Array.isArray(content)) return content.map((text: string) => h('p', text))
  return isVNode(content) ? content : h(content as Component)
}
Paragraphs.props = ['content']
