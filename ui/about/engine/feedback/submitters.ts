// The two ways of feedback to the maker. Each fails with an error whose message can be shown. Neither takes the REST
// client, which would hand over the PBX's token.
import { build } from '#host/brand/build.ts'
import type { FeedbackMetadata } from '#ui/about/engine/feedback/metadata.ts'
import { makerAddress } from '#ui/about/engine/makerAddress.ts'
import { ContentType, FEEDBACK_PATH, type Feedback } from '#ui/about/maker.wire.ts'
import { hasTexts, parseJson } from '#ui/foundation/checks.ts'

const utf8Base64 = (text: string) => btoa(String.fromCharCode(...new TextEncoder().encode(text)))

/** What an answer's status says. HTTP/2 has no words for it, so its number stands in. */
const describe = ({ status, statusText }: Response) => statusText || `HTTP ${status}`

export async function submitFeedback(
  feedback: Feedback,
  files: readonly File[],
  signal: AbortSignal,
): Promise<void> {
  const body = new FormData()
  body.append('data', JSON.stringify(feedback))
  for (const file of files) body.append('files', file)
  const headers = { 'X-Varnok-Agent': 'Varnok', Authorization: utf8Base64(feedback.user.email) }
  const answer = await fetch(makerAddress(build.feedbackServer + FEEDBACK_PATH), {
    method: 'POST',
    headers,
    body,
    signal,
  }).catch((cause: unknown) => {
    throw new Error('Failed to send feedback', { cause })
  })
  if (answer.status === 201) return
  if (answer.status === 413) throw new Error('File exceeds size limit')
  const refusal = parseJson(await answer.text())
  throw new Error((hasTexts(refusal, 'error') && refusal.error) || describe(answer))
}

/** Sends simple feedback, always to the usual update server, whichever the host was told to ask for updates. */
export async function submitTrovanicFeedback(
  feedback: string,
  metadata: FeedbackMetadata,
  signal: AbortSignal,
): Promise<void> {
  const answer = await fetch(makerAddress(build.updateServer + FEEDBACK_PATH), {
    method: 'POST',
    headers: { 'Content-Type': ContentType.FORM },
    body: JSON.stringify({ feedback, ...metadata }),
    signal,
  })
  if (answer.status >= 400) throw new Error(describe(answer))
}
