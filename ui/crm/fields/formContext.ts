// What a form tells the editors of its fields.
import type { InjectionKey } from 'vue'

export const formContextKey: InjectionKey<{ integrationId: string; objectName: string }> = Symbol('CRM form')
