// The rules for the languages of a meeting that is being set up: those that are spoken, and those of the summary.

import type { InterfaceLanguage } from '../../../src/shared/interface-language.ts'
import {
  cleanExtras,
  LANGS,
  MAX_LANGUAGES,
  SUMMARY_LANGS,
  summaryPair,
} from '../../../src/shared/languages.ts'

export interface Languages {
  main: string
  /** The languages that are spoken besides the main one. */
  extras: string[]
  /** Empty for "as spoken", a language, or two languages joined by "+" for a summary in both. */
  summary: string
}

/** Changes the additional languages. A summary in two languages changes to those that are spoken now. */
export function withExtras({ main, summary }: Languages, codes: string[]): Languages {
  const extras = cleanExtras(codes, main)
  return {
    main,
    extras,
    summary: summary.includes('+') ? (summaryPair(main, extras)?.stored ?? '') : summary,
  }
}

/** Changes the main language. If the new one was an additional language, the two change places. */
export function withMain(languages: Languages, main: string): Languages {
  const { extras } = languages
  const codes = extras.includes(main) ? [languages.main, ...extras] : extras
  return withExtras({ ...languages, main }, codes)
}

/** Sets a main language that Ombrel suggests. The language of the summary stays, since the user hasn't chosen anything. */
export function withSuggestedMain(languages: Languages, main: unknown): Languages {
  const known = LANGS.find((code) => code === main)
  return known ? { ...languages, main: known, extras: cleanExtras(languages.extras, known) } : languages
}

export const canAdd = ({ extras }: Languages) => extras.length < MAX_LANGUAGES - 1

export function addable({ main, extras }: Languages) {
  return LANGS.filter((code) => code !== main && !extras.includes(code))
}

const TEXTS = {
  en: { asSpoken: 'As spoken', both: (pair: string) => `${pair}, each point in both` },
  zh: { asSpoken: '与会上相同', both: (pair: string) => `${pair}，每一点都用两种语言写` },
}

export function summaryOptions(
  { main, extras, summary }: Languages,
  language: InterfaceLanguage,
): { value: string; label: string }[] {
  const { asSpoken, both } = TEXTS[language]
  const pair = summaryPair(main, extras)
  const options = [
    { value: '', label: asSpoken },
    ...(pair ? [{ value: pair.stored, label: both(pair.label) }] : []),
    ...SUMMARY_LANGS.map(({ code, label }) => ({ value: code, label })),
  ]
  if (options.some(({ value }) => value === summary)) return options
  // A choice from an earlier meeting that no longer fits these languages.
  return options.toSpliced(pair ? 2 : 1, 0, { value: summary, label: summary })
}
