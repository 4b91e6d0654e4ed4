// The languages of a meeting that is being set up: those spoken in it, and how its minutes are to be written.

import {
  cleanExtras,
  LANGS,
  MAX_LANGUAGES,
  SUMMARY_LANGS,
  summaryPair,
} from '../../../src/shared/languages.ts'

export interface Languages {
  main: string
  /** Spoken besides. */
  extras: string[]
  /** Empty for "as spoken", a language, or two of them joined by "+" for minutes in both. */
  summary: string
}

/** The minutes in both languages follow the languages that are spoken. */
export function withExtras({ main, summary }: Languages, codes: string[]): Languages {
  const extras = cleanExtras(codes, main)
  return {
    main,
    extras,
    summary: summary.includes('+') ? (summaryPair(main, extras)?.stored ?? '') : summary,
  }
}

/** A main language that was an additional one changes places with the one before. */
export function withMain(languages: Languages, main: string): Languages {
  const { extras } = languages
  const codes = extras.includes(main) ? [languages.main, ...extras] : extras
  return withExtras({ ...languages, main }, codes)
}

/** A main language that the user did not choose here changes nothing that is kept for the next meeting. */
export function withSuggestedMain(languages: Languages, main: unknown): Languages {
  const known = LANGS.find(({ language }) => language === main)?.language
  return known ? { ...languages, main: known, extras: cleanExtras(languages.extras, known) } : languages
}

export const canAdd = ({ extras }: Languages) => extras.length < MAX_LANGUAGES - 1

export function addable({ main, extras }: Languages) {
  return LANGS.filter(({ language }) => language !== main && !extras.includes(language))
}

export function summaryOptions({ main, extras, summary }: Languages): { value: string; label: string }[] {
  const pair = summaryPair(main, extras)
  const options = [
    { value: '', label: 'As spoken' },
    ...(pair ? [{ value: pair.stored, label: `${pair.label}, each point in both` }] : []),
    ...SUMMARY_LANGS.map(({ code, label }) => ({ value: code, label })),
  ]
  if (options.some(({ value }) => value === summary)) return options
  // A choice from an earlier meeting that no longer fits these languages.
  return options.toSpliced(pair ? 2 : 1, 0, { value: summary, label: summary })
}
