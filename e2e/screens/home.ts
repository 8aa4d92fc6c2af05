// What a user sees after signing in.
import type { Screens } from '#e2e/screens.ts'

export default {
  home: async (stage, look) => (await stage.client('nora', look)).page,
} satisfies Screens
