// The user's meetings as an assistant reads them.
import { until } from '@vueuse/core'
import { format, isToday } from 'date-fns'
import { countOf, withinDates } from '#ui/app/hostEvents/assistant/bounds.ts'
import type { MeetingsKind } from '#ui/meetings/engine/meetingState.ts'
import {
  askForRange,
  fetchListPrevious,
  fetchListScheduled,
} from '#ui/meetings/engine/service/meetingLists.ts'
import { MeetingStatus } from '#ui/meetings/meetings.wire.ts'
import { isOver, localeDate, type Meeting } from '#ui/meetings/records/meeting.ts'
import { store } from '#ui/state/store.ts'

/** Shorter than the host waits for the answer. */
const LOADING_MS = 7000

interface Filter {
  label: string
  kinds: readonly MeetingsKind[]
  fits?: (meeting: Meeting) => boolean
}

const filters: Record<string, Filter> = {
  upcoming: { label: 'Upcoming', kinds: ['scheduled'] },
  today: {
    label: 'Today',
    kinds: ['scheduled'],
    fits: (meeting) => meeting.status === MeetingStatus.STARTED || isToday(localeDate(meeting)),
  },
  previous: { label: 'Previous', kinds: ['previous'] },
}
const all: Filter = { label: 'All', kinds: ['scheduled', 'previous'] }

/** Asks for what no screen has asked for yet. */
async function areListsLoaded(needsPrevious: boolean): Promise<boolean> {
  const { meeting } = store.state
  const isLoaded = () => meeting.scheduledFetched && (meeting.previousFetched || !needsPrevious)
  if (!meeting.scheduledFetched) void fetchListScheduled()
  if (needsPrevious && !meeting.previousFetched) void fetchListPrevious()
  await until(isLoaded).toBe(true, { timeout: LOADING_MS })
  return isLoaded()
}

/** The lists have only the pages that somebody has looked at, so the server is asked for what lies in a range of dates. */
async function meetingsOf(kind: MeetingsKind, { from_date, to_date }: Record<string, unknown>) {
  const listed: Meeting[] =
    store.getters[kind === 'scheduled' ? 'meeting/listScheduled' : 'meeting/listPrevious']
  const bounds = {
    ...(typeof from_date === 'string' && from_date && { date_from: new Date(from_date) }),
    ...(typeof to_date === 'string' && to_date && { date_to: new Date(to_date) }),
  }
  if (Object.keys(bounds).length === 0) return listed
  const asked = await askForRange(kind, bounds)
  const isPrevious = kind === 'previous'
  return [...listed, ...asked.filter((one) => isOver(one, Date.now()) === isPrevious)]
}

const describe = (meeting: Meeting) =>
  `- **${meeting.name.trim() ? meeting.name : 'Unnamed Meeting'}** — ${format(localeDate(meeting), 'yyyy-MM-dd HH:mm')}` +
  (meeting.number && ` — Meeting #${meeting.number}`)

export async function listScheduledMeetings(params: Record<string, unknown>): Promise<string> {
  const { filter = 'upcoming', limit = 50 } = params
  const { label, kinds, fits = () => true } = filters[String(filter)] ?? all
  if (!(await areListsLoaded(kinds.includes('previous')))) return 'Still loading — retry in a moment.'
  const isWithin = withinDates(params)
  const found = (await Promise.all(kinds.map((kind) => meetingsOf(kind, params)))).flat()
  const meetings = [...new Map(found.map((meeting) => [meeting.id, meeting])).values()]
    .filter((meeting) => isWithin(localeDate(meeting).getTime()) && fits(meeting))
    .slice(0, Number(limit))
  if (meetings.length === 0) return 'No scheduled meetings found.'
  return [
    '## Scheduled Meetings',
    '',
    `### ${label} (${meetings.length})`,
    ...meetings.map(describe),
    '',
    countOf(meetings.length, 'meeting'),
  ].join('\n')
}
