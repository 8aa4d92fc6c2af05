// What the exact forms of requests in this folder have in common.
import { z } from 'zod'

export type RequestForms = Record<string, z.ZodType>

export const text = z.string()
export const id = text.min(1)
export const texts = z.array(text)
export const flag = z.literal([0, 1])
export const time = z.union([z.bigint(), z.number()])
export const utc = text.regex(/^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d$/)
export const file = z.looseObject({ id, name: id })

/** A request's exact form. Any may have an `actionid`, which the reply repeats. */
export const request = (fields: z.ZodRawShape) => z.strictObject({ actionid: text.optional(), ...fields })
