// The queues, and what an agent hands in after a queue call: its disposition and the feedback form.
import { z } from 'zod'
import { CallField, type ResultReply } from '#ui/session/calls.wire.ts'
import type { QueuesReply } from '#ui/session/configuration.wire.ts'
import { queues as allQueues } from '#sandbox/company/numberPlan.ts'
import type { Pbx } from '#sandbox/pbx.ts'
import type { Answer, Service } from '#sandbox/services/service.ts'

export interface WrapUps {
  /** The id of each call's disposition, by the caller's id in the queue. */
  dispositions: Map<string, string>
  /** The answers of each call's form, by the same id. */
  feedback: Map<string, Record<string, string>>
  isRefusing: boolean
}

export function wrapUpsOf(pbx: Pbx): WrapUps {
  return pbx.keep<WrapUps>('wrapUps', () => ({
    dispositions: new Map(),
    feedback: new Map(),
    isRefusing: false,
  }))
}

const dispositionRequest = z.object({ callId: z.string(), queueName: z.string(), dispositionId: z.string() })

/**
 * The form that the client shows in a frame after a call. The client tells it to submit, and hears whether that worked.
 */
const FEEDBACK_FORM = `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<title>Feedback form</title>
<style>
  :root { color-scheme: light; background: Canvas; font: 14px system-ui, sans-serif }
  form, label { display: grid; gap: 6px }
  form { gap: 16px; padding: 8px }
  select, textarea { font: inherit; padding: 6px }
</style>
<main>
  <form>
    <label>How did the caller feel at the end?
      <select name="mood"><option>Satisfied<option>Undecided<option>Dissatisfied</select>
    </label>
    <label>What should the next agent know? <textarea name="notes" rows="4"></textarea></label>
  </form>
</main>
<script>
  addEventListener('message', async ({ source, origin, data }) => {
    if (source !== parent || data?.action !== 'submit') return
    const body = new URLSearchParams(new FormData(document.forms[0]))
    const submitted = await fetch(location.href, { method: 'POST', body }).then(({ ok }) => ok, () => false)
    parent.postMessage({ submitted }, origin)
  })
</script>
</html>
`

export function queues(pbx: Pbx): Service {
  const wrapUps = wrapUpsOf(pbx)

  return {
    requests: {
      queues: (): Answer<QueuesReply> => ({ queues: allQueues }),
      cmd_send_queue_disposition: (request, { signIn }): Answer<ResultReply> => {
        const { callId, queueName, dispositionId } = dispositionRequest.parse(request)
        const offered = allQueues.find(({ name }) => name === queueName)?.queue_dispositions
        if (wrapUps.isRefusing || !offered?.some(({ id }) => id === dispositionId))
          return { [CallField.RESULT]: 0 }
        wrapUps.dispositions.set(callId, dispositionId)
        // Users who aren't agents of the contact centre also take queues' calls.
        for (const [agentId, { person }] of pbx.exchange.wrappedUp)
          if (person === signIn.person) pbx.exchange.endWrapUp(agentId)
        return { [CallField.RESULT]: 1 }
      },
    },
    web: {
      '/supervisor/': async (request) => {
        const callId = new URL(request.url).searchParams.get('unique_id')
        if (!callId) return new Response('No such call', { status: 404 })
        if (request.method !== 'POST')
          return new Response(FEEDBACK_FORM, { headers: { 'Content-Type': 'text/html; charset=utf-8' } })
        if (wrapUps.isRefusing) return new Response(null, { status: 503 })
        wrapUps.feedback.set(callId, Object.fromEntries(new URLSearchParams(await request.text())))
        return new Response(null, { status: 204 })
      },
    },
  }
}
