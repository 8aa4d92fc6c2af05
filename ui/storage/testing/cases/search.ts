// Searching the messages.
import type { Message } from '#ui/chat/records/message.ts'
import { ids, sorted, text, type Case } from '#ui/storage/testing/cases/case.ts'
import { at, file, message } from '#ui/storage/testing/records.ts'

const search = (messages: Message[], ...patterns: string[]): Case['run'] => {
  return async (db) => {
    await db.addMultiple(messages)
    return ids(db.searchForMessage(patterns))
  }
}

export const searchCases: Record<string, Case> = {
  'a word is found by its beginning, the newest of the best first': {
    run: search(
      [
        text('The Harbour at night', 1),
        text('harbours', 3),
        text('unharbour', 4),
        text('a quiet harbour', 2),
      ],
      'harbour',
    ),
    gives: ['harbours', 'a quiet harbour', 'The Harbour at night'],
  },
  'more of the words rank higher than newer': {
    run: search(
      [text('blue harbour', 1), text('harbour', 2), text('blue', 3), text('green', 4)],
      'harbour',
      'blue',
    ),
    gives: ['blue harbour', 'blue', 'harbour'],
  },
  'a phrase is found as it stands; a word beside it only ranks': {
    run: search(
      [text('the blue harbour', 1), text('blue harbour, green', 0), text('blue and green harbour', 3)],
      '"blue harbour"',
      'green',
    ),
    gives: ['blue harbour, green', 'the blue harbour'],
  },
  'every phrase must be there, whatever signs it holds': {
    run: async (db) => {
      await db.addMultiple([text('blue harbour', 1), text('blue harbour, 5" green hill', 2)])
      const searches = [['"blue harbour"', '"green hill"'], ['"5" green"'], ['"green\0hill"']]
      return Promise.all(searches.map((patterns) => ids(db.searchForMessage(patterns))))
    },
    gives: Array.from({ length: 3 }, () => ['blue harbour, 5" green hill']),
  },
  'a pasted text of 1,100 words is searched for like a short one': {
    run: async (db) => {
      const words = Array.from({ length: 1100 }, (_, index) => `w${index}x`)
      await db.addMultiple([text('w7x, w1099x,', 1), text('w8x,', 2), text('other', 3)])
      const searches = [words, words.map((word) => `${word},`), [`"@anna ${words.join(' ')}"`]]
      return Promise.all(searches.map((patterns) => ids(db.searchForMessage(patterns))))
    },
    gives: [['w7x, w1099x,', 'w8x,'], ['w7x, w1099x,', 'w8x,'], []],
  },
  'what the full-text index can’t answer is found in the text, letter for letter': {
    run: async (db) => {
      const bodies = ['50% off', '50 off', 'a_b!', 'a b!', 'axb!', 'привет', 'this or that', "it's", 'x*"y']
      await db.addMultiple(bodies.map((body, index) => text(body, index)))
      const patterns = ['50%', 'a_b!', 'риве', 'OR', "t's", '*"', '-', '"; DROP TABLE messages; --']
      return Promise.all(patterns.map((pattern) => ids(db.searchForMessage([pattern]))))
    },
    gives: [['50% off'], ['a_b!'], ['привет'], ['this or that'], ["it's"], ['x*"y'], [], []],
  },
  'mentions are found by name': {
    run: async (db) => {
      await db.addMultiple([
        text('ask [u1:Anna Lee] today', 1, 'anna'),
        text('ask [u2:Ben] today', 2, 'ben'),
        text('anna is not mentioned', 3, 'plain'),
      ])
      return [
        await ids(db.searchForMessage(['@anna'])),
        await ids(db.searchForMessage(['"ask @anna lee"'])),
        await ids(db.searchForMessage(['"@anna today"'])),
        await ids(db.searchForMessage(['"@ben today"'])),
      ]
    },
    gives: [['plain', 'anna'], ['anna'], [], ['ben']],
  },
  'a file is found by its name, a voice message when it is asked for': {
    run: async (db) => {
      const voice = message('v', { type: 'voice', body: { content: { name: 'plan.ogg' } } })
      const deleted = message('gone', { type: 'voice' })
      await db.addMultiple([file('f1', 'Harbour plan.pdf'), file('f2', 'size.txt'), voice, deleted])
      await db.markAsDeletedIfExists('gone')
      return [
        await ids(db.searchForMessage(['arbour'])),
        await ids(db.searchForMessage(['plan'])),
        await ids(db.searchForMessage(['"harbour plan.pdf"'])),
        await ids(db.searchForMessage(['"plan"'])),
        await ids(db.searchForMessage(['size'])),
        await sorted(db.searchForMessage(['plan'], true)),
      ]
    },
    gives: [['f1'], ['f1'], ['f1'], [], ['f2'], ['f1', 'v']],
  },
  'of very many matches the hundred best come back': {
    run: async (db) => {
      const many = Array.from({ length: 2500 }, (_, index) =>
        text('harbour', (index * 7) % 2500, `m${index}`),
      )
      // The best match is stored among the others, and older than all of them.
      many.splice(1000, 0, text('a blue harbour', -5))
      await db.addMultiple(many)
      const newest = await db.searchForMessage(['harbour'])
      const [best] = await db.searchForMessage(['harbour', 'blue'])
      return [newest.length, newest[0]?.timestamp, newest[99]?.timestamp, best?.id]
    },
    gives: [100, at(2499), at(2400), 'a blue harbour'],
  },
}
