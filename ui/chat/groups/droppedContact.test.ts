import '#ui/testing/store.ts'
import { expect, test } from 'vitest'
import { droppedContact } from '#ui/chat/groups/droppedContact.ts'

test.for(['{"user_id":"nobody","name":"Made up","extension":"900"}', '{"user_id":7}', '{"us', ''])(
  'what another program drops names no colleague: %s',
  (text) => {
    expect(droppedContact({ dataTransfer: { getData: () => text } } as never)).toBeUndefined()
  },
)
