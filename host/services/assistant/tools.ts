// What an assistant can ask for. The chats are read here; calls and meetings are known to the main window's page alone.
import * as z from 'zod'
import { dateToNs, parseDateRange, parseDateTimeRange } from '#host/services/assistant/dates.ts'
import {
  MOST_OF_A_DAY,
  MOST_SESSIONS,
  type ChatHistory,
  type DayRow,
  type SessionRow,
} from '#host/services/assistant/history.ts'
import {
  buildSessionLabel,
  formatMessage,
  formatMessages,
  formatWhen,
  nameOfSession,
  type ChatContext,
} from '#host/services/assistant/messages.ts'
import { joinLines, type McpContacts } from '#host/types/assistant.ts'

export interface Sources {
  openHistory: () => ChatHistory
  chats: ChatContext
  /** Has the main window's page answer. */
  askPage: (tool: string, params: Record<string, unknown>) => Promise<string>
}

interface Tool<Shape extends z.ZodRawShape = z.ZodRawShape> {
  name: string
  description: string
  schema: Shape
  handler: (params: z.infer<z.ZodObject<Shape>>, sources: Sources) => string | Promise<string>
}

/** Ties the handler's arguments to the schema. */
const tool = <Shape extends z.ZodRawShape>(made: Tool<Shape>): Tool => made as unknown as Tool

interface ChatTool<Shape extends z.ZodRawShape> extends Omit<Tool<Shape>, 'handler'> {
  answer: (params: z.infer<z.ZodObject<Shape>>, history: ChatHistory, chats: ChatContext) => string
}

const chatTool = <Shape extends z.ZodRawShape>({ answer, ...made }: ChatTool<Shape>): Tool =>
  tool<Shape>({
    ...made,
    handler(params, { openHistory, chats }) {
      const history = openHistory()
      try {
        return answer(params, history, chats)
      } finally {
        history.close()
      }
    },
  })

const day = z.string()
const time = z.string().regex(/^([01]\d|2[0-3]):[0-5]\d$/)
const atMost = (most: number, usual: number, things: string) =>
  z
    .number()
    .min(1)
    .max(most)
    .default(usual)
    .describe(`How many ${things} at the most, up to ${most}; ${usual} if not given`)

/** A hint for the assistant where an answer may have been cut off: a part must not pass for the whole. */
const unlessWhole = (found: readonly unknown[], most: number, hint: string): string[] =>
  found.length < most ? [] : [hint]

const countIn = (text: SessionRow) =>
  `${text.message_count} messages${text.last_message_time ? ` | Last: ${formatWhen(text.last_message_time)}` : ''}`

const listConversations = chatTool({
  name: 'list_conversations',
  description:
    'Lists all chat conversations of the user, one-to-one and group, with their message counts, last activity and ids. ' +
    'Use it first to find out which conversations there are; get_conversation_messages takes an id as conversation_id.',
  schema: {
    type: z
      .enum(['chat', 'group_chat', 'all'])
      .default('all')
      .describe('Only one-to-one chats, only groups, or all'),
  },
  answer({ type }, history, { contacts }) {
    const sessions = history.listSessions(type)
    if (sessions.length === 0) return 'No conversations found.'
    const chats = sessions.filter((session) => session.type === 'chat').length
    const line = (session: SessionRow) =>
      `- **${nameOfSession(session, contacts)}** [${session.type === 'chat' ? '1-on-1' : 'Group'}] — ${countIn(session)} (id: ${session.id})`
    return joinLines([
      '## Conversations',
      '',
      ...sessions.map(line),
      '',
      `Total: ${sessions.length} conversations (${chats} chats, ${sessions.length - chats} groups)`,
      ...unlessWhole(
        sessions,
        MOST_SESSIONS,
        'There may be older ones: get_conversation_messages finds them by name.',
      ),
    ])
  },
})

/** Everybody whose id or extension this is, or whose name contains it. */
function resolveContactToUserIds(query: string, contacts: McpContacts): string[] {
  const part = query.toLowerCase()
  return Object.entries(contacts)
    .filter(
      ([id, { name, extension }]) => id === query || extension === query || name.toLowerCase().includes(part),
    )
    .map(([id]) => id)
}

const HINT = 'Use list_conversations to see available conversations.'

function describeMatch(session: SessionRow, contacts: McpContacts): string {
  const { type, id, message_count, last_message_time, participant_count } = session
  const details = [
    `${message_count} messages`,
    ...(last_message_time ? [`last: ${formatWhen(last_message_time)}`] : []),
    ...(type === 'group_chat' && participant_count ? [`${participant_count} participants`] : []),
  ]
  return `- ${buildSessionLabel(session, contacts)} — ${details.join(', ')} (id: ${id})`
}

const getConversationMessages = chatTool({
  name: 'get_conversation_messages',
  description:
    "Reads the messages of one conversation, found by a contact's name or extension, by a group's name, or by its conversation_id. " +
    'When several conversations match and no id was given, show them with their ids to the user and wait for the choice before you call again. ' +
    'Dates and times narrow it down.',
  schema: {
    conversation_id: z
      .string()
      .optional()
      .describe('The id that list_conversations gives; then the name is not needed'),
    name: z.string().optional().describe("A contact's name or extension, or a group's name"),
    from_date: day
      .optional()
      .describe(
        'First date or time, such as "2026-03-05" or "2026-03-05T14:00"; "today" and "yesterday" work, too',
      ),
    to_date: day
      .optional()
      .describe('Last date or time, in the same forms; a date alone means the end of that day'),
    limit: atMost(500, 100, 'messages'),
  },
  answer({ conversation_id: id, name = '', from_date, to_date, limit }, history, chats) {
    const { contacts } = chats
    let matches: SessionRow[]
    if (id) {
      const session = history.findSessionById(id)
      if (!session) return `No conversation found with id "${id}". ${HINT}`
      matches = [session]
    } else {
      if (!name.trim()) return 'Please provide either a conversation_id or a name to search for.'
      matches = [
        ...resolveContactToUserIds(name, contacts).flatMap((userId) => history.findSessionsByRemote(userId)),
        ...history.findSessionsByGroupName(name),
      ]
    }
    const [session, ...others] = matches
    if (!session) return `No conversation found matching "${name}". ${HINT}`
    if (others.length)
      return joinLines([
        `Multiple conversations match "${name}". Please be more specific:`,
        '',
        ...matches.map((match) => describeMatch(match, contacts)),
      ])
    const { from, to } = parseDateTimeRange(from_date, to_date)
    const rows = history.getMessages(session.id, from && dateToNs(from), to && dateToNs(to), limit)
    return formatMessages(rows, `## ${buildSessionLabel(session, contacts)}`, chats)
  },
})

const getMessagesByDate = chatTool({
  name: 'get_messages_by_date',
  description:
    'Reads all messages of one date, grouped by conversation, with their times and senders. Made for summaries of a day.',
  schema: {
    date: day.describe('The date, such as "2026-03-05", or "today" or "yesterday"'),
    from_time: time.optional().describe('From this time of the day on, such as "09:00"; 00:00 if not given'),
    to_time: time.optional().describe('Up to this time of the day, such as "17:30"; 23:59 if not given'),
  },
  answer({ date, from_time, to_time }, history, chats) {
    const { from, to, label } = parseDateRange(date, from_time, to_time)
    const found = history.getMessagesByDateRange(dateToNs(from), dateToNs(to))
    if (found.length === 0) return `No messages found for ${label}.`
    const rows = found.filter(({ type }) => type !== 'event')
    const groups = Map.groupBy(rows, ({ session_id }) => session_id)
    const describe = ([first, ...rest]: DayRow[]) => {
      if (!first) return []
      const session = { ...first, type: first.session_type }
      return [
        `### ${buildSessionLabel(session, chats.contacts)} — ${rest.length + 1} messages`,
        ...[first, ...rest].map((row) => formatMessage(row, chats)),
        '',
      ]
    }
    return joinLines([
      `## Messages for ${label}`,
      '',
      ...[...groups.values()].flatMap(describe),
      '---',
      `Summary: ${groups.size} conversations, ${rows.length} messages total`,
      ...unlessWhole(found, MOST_OF_A_DAY, 'There may be later ones: ask for them with from_time.'),
    ])
  },
})

/** The dates as instants, which the page reads rightly in whatever time zone it is. */
function withInstants<Params extends { from_date?: string | undefined; to_date?: string | undefined }>(
  params: Params,
): Params {
  const { from, to } = parseDateTimeRange(params.from_date, params.to_date)
  return {
    ...params,
    ...(from && { from_date: from.toISOString() }),
    ...(to && { to_date: to.toISOString() }),
  }
}

const dates = { from_date: day.optional(), to_date: day.optional() }

const listCallHistory = tool({
  name: 'list_call_history',
  description:
    "Lists the user's phone calls, by direction (incoming, outgoing, missed or all) and range of dates.",
  schema: {
    direction: z.enum(['incoming', 'outgoing', 'missed', 'all']).default('all'),
    ...dates,
    limit: atMost(500, 100, 'calls'),
  },
  handler: (params, { askPage }) => askPage('list_call_history', withInstants(params)),
})

const listScheduledMeetings = tool({
  name: 'list_scheduled_meetings',
  description:
    "Lists the user's meetings: the upcoming ones, today's, the previous ones or all, and by range of dates.",
  schema: {
    filter: z.enum(['upcoming', 'today', 'previous', 'all']).default('upcoming'),
    ...dates,
    limit: atMost(200, 50, 'meetings'),
  },
  handler: (params, { askPage }) => askPage('list_scheduled_meetings', withInstants(params)),
})

export const tools: readonly Tool[] = [
  listConversations,
  getConversationMessages,
  getMessagesByDate,
  listCallHistory,
  listScheduledMeetings,
]
