// What rings when somebody calls.

export const RingtoneType = { DEFAULT: 'default', SILENT: 'silent', CUSTOM: 'custom' } as const
export type RingtoneType = (typeof RingtoneType)[keyof typeof RingtoneType]
