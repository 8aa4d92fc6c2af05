// Limits that several screens share.

/** A search text of fewer characters doesn't search messages. */
export const MIN_CHARACTERS_TO_SEARCH_MESSAGES = 3

export const THREAD_NAME_MAX_LENGTH = 100

/** A search text that is meant as a phone number. */
export const NUMBER_REGEX = /^\+?[\d\s()./-]*\d[\d\s()./-]*$/
