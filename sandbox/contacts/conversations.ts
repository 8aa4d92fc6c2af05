// What the contact centre has had to do with somebody in the contact book.
import { z } from 'zod'
import type { ContactActivitiesResponse } from '#ui/contacts/contacts.wire.ts'
import type { Centre } from '#sandbox/centre/centre.ts'
import type { Customer } from '#sandbox/centre/conversation.ts'
import { toSeconds } from '#sandbox/centre/views.ts'
import { plainNumber, type Entry } from './book.ts'

/**
 * Finds the archived conversations of one contact and answers with a page of them. Customers are
 * matched first, then the conversations are put into the form of the answer, and date and search
 * are applied to that form. Without a date there is no bound, and without a limit everything comes
 * back.
 */
const activitiesQuery = z.object({
  date: z.coerce.number().default(0),
  limit: z.coerce.number().int().min(1).default(Infinity),
  newer_tickets: z.literal('true').optional(),
  search: z.string().default(''),
})

/** Whether a contact is the customer, by the number, the address or the Facebook id. */
export function isSame({ phones, emails, fb_user_id }: Entry, { id, number, email }: Customer): boolean {
  // Empty values drop out before comparing. Each of the three is held against both the phones and
  // the addresses, so an id that is itself a phone number matches too.
  const known = [id, number, email].filter(Boolean).map((one = '') => one.toLowerCase())
  return (
    phones.some((phone) => known.some((one) => plainNumber(one) === plainNumber(phone.number))) ||
    emails.some((mail) => known.includes(mail.email.toLowerCase())) ||
    (fb_user_id !== '' && id === fb_user_id)
  )
}

/** The conversations with a contact, newest first: those before the date, or after it. */
export function activitiesOf(
  centre: Centre,
  entry: Entry,
  query: URLSearchParams,
): ContactActivitiesResponse {
  const { date, limit, newer_tickets, search } = activitiesQuery.parse(Object.fromEntries(query))
  // Dates are converted before they are compared, so the query's date has to be in the converted
  // unit. Both bounds are strict: asking with the date of the last conversation shown doesn't
  // repeat it.
  const activities = centre.archive.all
    .filter(({ customer }) => isSame(entry, customer))
    .map((conversation) => ({
      conversation_id: conversation.id,
      channel: conversation.channel,
      date: toSeconds(conversation.created),
      subject: conversation.subject,
      duration: toSeconds(conversation.closed - conversation.created),
      closed_time: toSeconds(conversation.closed),
      description: conversation.description,
      agent_id: conversation.assignee,
      agent_name: centre.agents.find(conversation.assignee)?.person.name ?? '',
      direction: 'inbound',
      answered: conversation.assignee !== '',
      queue_id: conversation.queueId,
      queue_name: centre.findQueue(conversation.queueId)?.name ?? '',
      has_recording: conversation.recording !== undefined,
    }))
    .filter((one) => (newer_tickets ? one.date > date : !date || one.date < date))
    .filter(({ conversation_id, subject, queue_name }) =>
      [conversation_id, subject, queue_name].some((text) =>
        text.toLowerCase().includes(search.toLowerCase()),
      ),
    )
    .sort((a, b) => b.date - a.date)
  // The count is taken before the cut: 25 matches with a limit of 10 give ten and has_more,
  // exactly 10 give no more.
  return { activities: activities.slice(0, limit), has_more: activities.length > limit }
}
