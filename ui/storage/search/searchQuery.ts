// Builds the one statement of a message search. It is a union of parts: text found through the full-text index, text
// found by a piece of it, files by name, voice messages. Everything that the user typed is a bound value.
import type { SqlValue } from '#host/types/data.ts'
import { isAttachment, isText } from '#ui/storage/schema/indexes.ts'
import {
  allOf,
  anyOf,
  buildMentionConditions,
  contains,
  countOf,
  escapeLikeTerm,
  isSafeForFTS5,
  like,
  type Condition,
} from '#ui/storage/search/conditions.ts'
import { selectColumns } from '#ui/storage/tables/messageRows.ts'

export interface SearchQuery {
  sql: string
  params: SqlValue[]
}

const LIMIT = 100
/** From this many matches on, the newest are looked through before the others: `RECENT` of them. */
const MANY = 2000
const RECENT = 20_000

const bestFirst = 'ORDER BY fuzzy_score DESC, m.timestamp DESC'

const nothing = 'SELECT 0 AS id, 0 AS fuzzy_score WHERE 0'

/** Words in double quotes are searched for as they stand. */
export const isPhrase = (pattern: string): boolean => /^".*"$/s.test(pattern)

export function createSearchQuery(patterns: string[], includeVoice = false): SearchQuery {
  // For SQLite a text ends at U+0000.
  const trimmed = patterns.map((pattern) => pattern.replaceAll('\0', ' ').trim()).filter(Boolean)
  const phrases = trimmed.filter(isPhrase).map((pattern) => pattern.slice(1, -1))
  const parts =
    phrases.length > 0
      ? buildExactPhraseQuery(
          phrases,
          trimmed.filter((pattern) => !isPhrase(pattern)),
        )
      : buildFuzzyQuery(trimmed)
  if (includeVoice) parts.push(buildAttachmentQuery('voice', []))
  return wrapWithOuterQuery(parts)
}

/** Every phrase must be there; other words only raise the rank. */
function buildExactPhraseQuery(phrases: string[], otherTerms: string[]): SearchQuery[] {
  const { fullText, conditions } = buildMentionConditions(phrases)
  const terms = otherTerms.filter((term) => !term.startsWith('@'))
  const fileNames = phrases.filter((phrase) => !phrase.split(/\s+/).some((word) => word.startsWith('@')))
  const parts = [buildTextQuery(fullText.join(' AND '), conditions, terms)]
  if (fileNames.length > 0) parts.push(buildAttachmentQuery('file', fileNames.map(inFileName)))
  return parts
}

/** One of the words is enough; the more of them, the better. */
function buildFuzzyQuery(patterns: string[]): SearchQuery[] {
  const words: string[] = []
  const pieces: Condition[] = []
  const terms: string[] = []
  for (const pattern of patterns) {
    const isMention = pattern.startsWith('@')
    // A mentioned name begins a word of the text like any other word.
    for (const part of isMention ? pattern.slice(1).split(/\s+/).filter(Boolean) : [pattern])
      if (isSafeForFTS5(part)) words.push(part)
      else if (isMention || part.length > 1) pieces.push(contains(part))
    if (!isMention && pattern.length > 1) terms.push(pattern)
  }
  const parts: SearchQuery[] = []
  if (words.length > 0) parts.push(buildTextQuery(words.map((word) => `${word}*`).join(' OR '), [], terms))
  if (terms.length > 0) parts.push(buildAttachmentQuery('file', [anyOf(terms.map(inFileName))]))
  if (pieces.length > 0) parts.push(buildTextQuery('', [anyOf(pieces)], terms))
  return parts
}

/** The best text messages that match the full-text expression, if there is one, and every condition. */
function buildTextQuery(match: string, conditions: Condition[], terms: string[]): SearchQuery {
  const score = buildFuzzyScoreExpr(terms)
  const filter = allOf(conditions)
  if (!match)
    return {
      sql: `SELECT m.rowid AS id, ${score.sql} AS fuzzy_score FROM messages AS m
        WHERE ${isText} AND ${filter.sql} ${bestFirst} LIMIT ${LIMIT}`,
      params: [...score.params, ...filter.params],
    }

  // Nothing ranks above the newest messages that hold every term. Where matches are many, a full page of these is mostly
  // found among the newest matches, and is the result: the others are looked at only when it isn't. A limit of 0 keeps
  // SQLite from beginning with a part.
  const everyTerm = allOf([...conditions, ...terms.map(contains)])
  return {
    sql: `WITH newest AS MATERIALIZED (
        SELECT recent.id, ${terms.length} AS fuzzy_score
        FROM (
          SELECT rowid AS id FROM messages
          WHERE ${isText} AND +rowid IN (SELECT rowid FROM messages_fts WHERE messages_fts MATCH ?)
          ORDER BY timestamp DESC
          LIMIT coalesce((SELECT ${RECENT} FROM messages_fts WHERE messages_fts MATCH ? LIMIT 1 OFFSET ${MANY}), 0)
        ) AS recent CROSS JOIN messages AS m ON m.rowid = recent.id
        WHERE ${everyTerm.sql} LIMIT ${LIMIT}
      )
      SELECT * FROM newest UNION ALL SELECT * FROM (
        SELECT m.rowid AS id, ${score.sql} AS fuzzy_score
        FROM messages_fts CROSS JOIN messages AS m ON m.rowid = messages_fts.rowid
        WHERE messages_fts MATCH ? AND ${isText} AND ${filter.sql}
        ${bestFirst} LIMIT iif((SELECT count(*) FROM newest) < ${LIMIT}, ${LIMIT}, 0)
      )`,
    params: [match, match, ...everyTerm.params, ...score.params, match, ...filter.params],
  }
}

function buildAttachmentQuery(type: 'file' | 'voice', conditions: Condition[]): SearchQuery {
  const filter = allOf(conditions)
  return {
    sql: `SELECT m.rowid AS id, 0 AS fuzzy_score FROM messages AS m
      WHERE ${isAttachment} AND type = '${type}' AND deleted = 0 AND ${filter.sql}
      ORDER BY m.timestamp DESC LIMIT ${LIMIT}`,
    params: filter.params,
  }
}

/** How many of the terms the text holds. */
const buildFuzzyScoreExpr = (terms: string[]): Condition => countOf(terms.map(contains))

/** A message that several parts found comes once, with its best rank. */
function wrapWithOuterQuery(parts: SearchQuery[]): SearchQuery {
  const found = parts.map(({ sql }) => `SELECT * FROM (${sql})`).join(' UNION ALL ')
  return {
    sql: `SELECT ${selectColumns('m')}
      FROM (SELECT id, max(fuzzy_score) AS fuzzy_score FROM (${found || nothing}) GROUP BY id) AS found
      CROSS JOIN messages AS m ON m.rowid = found.id ${bestFirst} LIMIT ${LIMIT}`,
    params: paramsOf(parts),
  }
}

const inFileName = (name: string): Condition => like(`%"name":"%${escapeLikeTerm(name)}%`)
const paramsOf = (parts: { params: SqlValue[] }[]): SqlValue[] => parts.flatMap(({ params }) => params)
