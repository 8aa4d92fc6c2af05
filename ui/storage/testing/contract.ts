// What both backends of the message store must do. Each case gets a new, empty store; what it gives is compared with
// what stands beside it, so that the same table can be run inside a browser.
import { chatCases } from '#ui/storage/testing/cases/chats.ts'
import { messageCases } from '#ui/storage/testing/cases/messages.ts'
import { otherTableCases } from '#ui/storage/testing/cases/otherTables.ts'
import { searchCases } from '#ui/storage/testing/cases/search.ts'

export const contract = { ...messageCases, ...searchCases, ...chatCases, ...otherTableCases }
