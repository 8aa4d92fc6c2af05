// What the voice mailbox of a demo account holds at first.
import type { Mailbox, Message } from '#sandbox/services/phone/voicemail.ts'
import type { Person } from './company.ts'
import { customers, overTheLine, stranger, type Party } from './outsiders.ts'

/**
 * Builds the mailbox with its three folders, each running from the oldest message to the newest.
 * Callers are either colleagues, picked by their place among the people other than the owner, or
 * outsiders. Ages are given in hours and counted back from the moment of the call.
 */
export function usualMailbox(owner: Person, people: Person[]): Mailbox {
  const others = people.filter((person) => person !== owner)
  // With too few colleagues the owner stands in, so a small company still gets every message.
  const colleague = (index: number): Party => {
    const { extension, name } = others[index] ?? owner
    return { number: extension, name }
  }
  // An age of 5.2 hours becomes a timestamp 18720 seconds back, rounded down to a whole second.
  const left = (
    hoursAgo: number,
    from: Party,
    duration: number,
    format: Message['format'] = 'wav',
  ): Message => ({
    from,
    duration,
    format,
    timestamp: Math.floor(Date.now() / 1000 - hoursAgo * 3600),
  })

  return {
    urgent: [left(5.2, colleague(3), 14), left(0.7, overTheLine(customers.helga), 23, 'mp3')],
    new: [
      left(49.4, colleague(2), 65),
      left(26.1, stranger, 9),
      left(21.6, overTheLine(customers.marcus), 41, 'mp3'),
      left(2.3, colleague(0), 18),
    ],
    old: [
      left(602.5, stranger, 7, 'damaged'),
      left(431.8, colleague(7), 33),
      left(310.3, overTheLine(customers.oliver), 52, 'mp3'),
      left(190.9, colleague(4), 12),
      left(143.2, overTheLine(customers.helga), 27),
      left(97.7, colleague(1), 4, 'mp3'),
    ],
  }
}
