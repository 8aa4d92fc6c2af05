// What a stack of panes offers the panes in it.
import type { InjectionKey, Ref } from 'vue'
import type { Pane } from '#ui/kit/panes/paneSizes.ts'

export interface PanesContext {
  panes: Readonly<Ref<readonly Pane[]>>
  firstSplitter: Readonly<Ref<boolean>>
  requestUpdate(id: string, fields: Partial<Pane>): void
  onPaneAdd(pane: Omit<Pane, 'index'>): Promise<void>
  onPaneRemove(id: string): Promise<void>
  /** What happens to the splitter above the pane with that index. */
  splitter: {
    press(event: PointerEvent, index: number): void
    click(event: MouseEvent, index: number): void
    doubleClick(event: MouseEvent, index: number): void
    key(event: KeyboardEvent, index: number): void
  }
}

export const PanesKey: InjectionKey<PanesContext> = Symbol('ResizablePanes')
