// What users and colleagues write to a call: its subject and its notes.
import { z } from 'zod'
import { CallAction, CallField, type CallMetadataReply, type ResultReply } from '#ui/session/calls.wire.ts'
import type { Pbx } from '#sandbox/pbx.ts'
import type { Answer, Service } from '#sandbox/services/service.ts'

const readRequest = z.object({ cdr_uid: z.string() })
const subjectRequest = readRequest.extend({ subject: z.string().max(1000) })
const notesRequest = readRequest.extend({ notes: z.string().max(10_000) })

export function callNotes(pbx: Pbx): Service {
  const { callNotes: written } = pbx.centre
  const write = (uid: string, change: CallMetadataReply['metadata']): Answer<ResultReply> => {
    written.set(uid, { ...written.get(uid), ...change })
    return { [CallField.RESULT]: 1 }
  }

  return {
    requests: {
      [CallAction.GET_METADATA]: (request): Answer<CallMetadataReply> => ({
        metadata: written.get(readRequest.parse(request).cdr_uid) ?? {},
      }),
      [CallAction.UPDATE_SUBJECT]: (request) => {
        const { cdr_uid, subject } = subjectRequest.parse(request)
        return write(cdr_uid, { subject })
      },
      [CallAction.UPDATE_NOTES]: (request) => {
        const { cdr_uid, notes } = notesRequest.parse(request)
        return write(cdr_uid, { notes })
      },
    },
  }
}
