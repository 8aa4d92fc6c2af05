// The details of a call that can stand in the pop-up's address, such as %callerid%.

export const CALL_POPUP_MACROS = [
  '%callerid%',
  '%callerid_name%',
  '%ext%',
  '%ext_name%',
  '%duration%',
  '%callid%',
  '%did%',
  '%direction%',
  '%queue_number%',
  '%queue_name%',
] as const
export type CallPopupMacro = (typeof CALL_POPUP_MACROS)[number]

export type MacroValues = Record<CallPopupMacro, string | number | undefined>

/** Finds only the macros themselves: "%20" and the like belong to the address. */
const MACRO = new RegExp(CALL_POPUP_MACROS.join('|'), 'g')

/** Callers choose their own names, so every character is encoded that has a meaning in an address. */
const encode = (value: string) =>
  encodeURIComponent(value.toWellFormed()).replace(
    /[!'()*]/g,
    (character) => `%${character.charCodeAt(0).toString(16).toUpperCase()}`,
  )

export const fillMacros = (address: string, values: MacroValues): string =>
  address.replace(MACRO, (macro) => encode(String(values[macro as CallPopupMacro] ?? '')))
