// Everybody's meetings as a calendar (RFC 5545) to which other programs can subscribe.
import { MeetingPath } from '#sandbox/meetings/paths.ts'
import { readTime } from '#sandbox/meetings/times.ts'
import type { Pbx } from '#sandbox/pbx.ts'
import type { Service } from '#sandbox/services/service.ts'
import { joinLinkOf } from './joining.ts'

/** The address of somebody's calendar. Whoever has it may read the calendar. */
export const calendarPath = (userId: string): string => `${MeetingPath.CALENDARS}${userId}.ics`

/** Writes a time as "20260305T143000Z". */
const stamp = (time: number) => new Date(time).toISOString().replace(/[-:]|\.\d+/g, '')
const escapeText = (text: string) => text.replace(/[\\;,]/g, '\\$&').replace(/\r?\n/g, '\\n')

export function meetingCalendar(pbx: Pbx): Service {
  const { company, meetings } = pbx
  return {
    web: {
      [MeetingPath.CALENDARS]({ url }) {
        const address = new URL(url)
        const person = company.people.find(({ userId }) => calendarPath(userId) === address.pathname)
        if (!person) return new Response(null, { status: 404 })
        const events = meetings
          .of(person)
          .flatMap((meeting) => [
            'BEGIN:VEVENT',
            `UID:${meeting.id}@${address.hostname}`,
            `DTSTAMP:${stamp(Date.now())}`,
            `DTSTART:${stamp(readTime(meeting.utc_date_time))}`,
            `DURATION:PT${meeting.duration}M`,
            `SUMMARY:${escapeText(meeting.name)}`,
            `URL:${joinLinkOf(meeting, pbx)}`,
            'END:VEVENT',
          ])
        const head = ['BEGIN:VCALENDAR', 'VERSION:2.0', 'PRODID:-//Larkfield//Meetings//EN']
        return new Response([...head, ...events, 'END:VCALENDAR', ''].join('\r\n'), {
          headers: { 'Content-Type': 'text/calendar; charset=utf-8' },
        })
      },
    },
  }
}
