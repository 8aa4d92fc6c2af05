// The window's inner height, from one listener for all call screens.
import { createSharedComposable, useWindowSize } from '@vueuse/core'

export const useWindowHeight = createSharedComposable(() => useWindowSize().height)
