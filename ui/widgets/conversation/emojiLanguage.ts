// The emoji picker's own texts, and the names by which it finds emoji, in the languages that its library has.
import enNames from 'emoji-picker-element-data/en/emojibase/data.json?url'
import deNames from 'emoji-picker-element-data/de/cldr-native/data.json?url'
import esNames from 'emoji-picker-element-data/es/cldr-native/data.json?url'
import frNames from 'emoji-picker-element-data/fr/cldr-native/data.json?url'
import itNames from 'emoji-picker-element-data/it/cldr-native/data.json?url'
import nlNames from 'emoji-picker-element-data/nl/cldr-native/data.json?url'
import ptNames from 'emoji-picker-element-data/pt/cldr-native/data.json?url'
import de from 'emoji-picker-element/i18n/de.js'
import es from 'emoji-picker-element/i18n/es.js'
import fr from 'emoji-picker-element/i18n/fr.js'
import it from 'emoji-picker-element/i18n/it.js'
import nl from 'emoji-picker-element/i18n/nl.js'
import pt from 'emoji-picker-element/i18n/pt_PT.js'
import ptBR from 'emoji-picker-element/i18n/pt_BR.js'
import type { PickerConstructorOptions } from 'emoji-picker-element/shared.js'

const languages: Record<string, PickerConstructorOptions> = {
  de: { locale: 'de', i18n: de, dataSource: deNames },
  es: { locale: 'es', i18n: es, dataSource: esNames },
  fr: { locale: 'fr', i18n: fr, dataSource: frNames },
  it: { locale: 'it', i18n: it, dataSource: itNames },
  nl: { locale: 'nl', i18n: nl, dataSource: nlNames },
  pt: { locale: 'pt', i18n: pt, dataSource: ptNames },
  'pt-BR': { locale: 'pt', i18n: ptBR, dataSource: ptNames },
}

export const emojiLanguage = (code: string): PickerConstructorOptions =>
  languages[code] ?? languages[code.slice(0, 2)] ?? { dataSource: enNames }
