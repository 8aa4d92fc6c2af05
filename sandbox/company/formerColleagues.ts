// Those who have left the company. Their chats stay.
import type { ArchivedUserRecord } from '#ui/session/directory.wire.ts'
import { userIdOf } from './company.ts'
import { formerColleague } from './outsiders.ts'

export const formerColleagues: ArchivedUserRecord[] = [
  { user_id: userIdOf(formerColleague.number), name: formerColleague.name, avatar: '' },
]
