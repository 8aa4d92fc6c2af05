// The maker's servers beside the updates: soft brands, the counter of clients, and both kinds of feedback.
import {
  BRANDING_PATH,
  COUNTER_V2_PATH,
  COUNTER_V3_PATH,
  FEEDBACK_PATH,
  type BrandingReply,
  type Feedback,
  type ReportV2,
  type ReportV3,
} from '#ui/about/maker.wire.ts'
import type { Pbx } from '#sandbox/pbx.ts'
import type { WebHandler } from '#sandbox/server/web.ts'
import type { Service } from '#sandbox/services/service.ts'

const MAX_FILE_BYTES = 25 * 1024 * 1024

export interface MakerRecords {
  /** What every licence is told; null leaves the question unanswered. */
  branding: BrandingReply | null
  reportsV2: ReportV2[]
  reportsV3: ReportV3[]
  feedback: { data: Feedback; files: { name: string; type: string; size: number }[] }[]
  simpleFeedback: Record<string, unknown>[]
}

export const makerRecordsOf = (pbx: Pbx): MakerRecords =>
  pbx.keep<MakerRecords>('maker', () => ({
    branding: {
      enabled: true,
      softbrand: {
        app_name: 'Larkfield Connect',
        company_name: 'Larkfield',
        company_page: 'https://www.larkfield.test/',
        help_page: 'helpdesk@larkfield.test',
        changelog_link: 'https://www.larkfield.test/connect/changes',
      },
    },
    reportsV2: [],
    reportsV3: [],
    feedback: [],
    simpleFeedback: [],
  }))

export function maker(pbx: Pbx): Service {
  const keepIn =
    (list: 'reportsV2' | 'reportsV3' | 'simpleFeedback'): WebHandler =>
    async (request) => {
      const kept: unknown[] = makerRecordsOf(pbx)[list]
      kept.push(await request.json())
      return new Response()
    }

  async function takeFeedback(request: Request): Promise<Response> {
    const refuse = (error: string) => Response.json({ error }, { status: 400 })
    const parts = await request.formData()
    const text = parts.get('data')
    if (typeof text !== 'string') return refuse('The feedback is missing')
    const data = JSON.parse(text) as Feedback
    const sender = Buffer.from(request.headers.get('Authorization') ?? '', 'base64').toString()
    if (sender !== data.user.email) return refuse('The sender is not the author')
    const files = parts.getAll('files').filter((part) => typeof part !== 'string')
    if (files.some(({ size }) => size > MAX_FILE_BYTES)) return new Response(null, { status: 413 })
    makerRecordsOf(pbx).feedback.push({
      data,
      files: files.map(({ name, type, size }) => ({ name, type, size })),
    })
    pbx.log(`${sender} sent feedback with ${files.length} files`)
    return new Response(null, { status: 201 })
  }

  return {
    web: {
      [`/qelm/${BRANDING_PATH}/`]: () => {
        const { branding } = makerRecordsOf(pbx)
        return branding ? Response.json(branding) : new Promise<never>(() => undefined)
      },
      [`/qelm${FEEDBACK_PATH}`]: keepIn('simpleFeedback'),
      [COUNTER_V2_PATH]: keepIn('reportsV2'),
      [COUNTER_V3_PATH]: keepIn('reportsV3'),
      [FEEDBACK_PATH]: takeFeedback,
    },
  }
}
