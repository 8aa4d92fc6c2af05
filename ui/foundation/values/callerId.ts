// What a caller ID that the user picked is: one of the PBX's numbers, or a project code.

export const CallerIdType = { CALLER_ID: 'caller-id', PROJECT_CODE: 'project-code' } as const
export type CallerIdType = (typeof CallerIdType)[keyof typeof CallerIdType]
