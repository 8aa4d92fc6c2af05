// What colleagues write all day, for histories that are longer than anybody would type.

const SAYINGS = [
  'Morning! Is the test mast free today?',
  'Yes, until about three.',
  'The humidity sensor on station {n} drifts again',
  'I’ll have a look after lunch',
  'Order {n} left the warehouse',
  'Thanks, I’ll tell the customer',
  'Has anybody seen the calibration sheet for batch {n}?',
  'It’s in the shared folder, under this month',
  'Can we move the review to Thursday?',
  'Fine by me',
  'Gusts of 31 m/s at the coast last night, and every station kept reporting. The new bearings seem to be worth their price.',
  'Good news 🎉',
  'The customer asks whether the rain gauge can be heated. Do we have a price for that?',
  'I’ll send you one in ten minutes',
  'Ticket {n} is closed, it was a loose cable',
  'Who is on call this weekend?',
  'That’s me',
  'The solar panel needs a wider bracket on the 10 m mast',
  'Noted, it goes into the next drawing',
  'Lunch at twelve?',
  '👍',
  'Firmware is on {n} stations now, no complaints so far',
  'Let’s talk about it tomorrow, I have to catch my train',
]

/** Gives a sentence, which is always the same for the same number. */
export const smallTalk = (at: number): string =>
  (SAYINGS[at % SAYINGS.length] ?? '').replace('{n}', String(100 + ((at * 37) % 900)))
