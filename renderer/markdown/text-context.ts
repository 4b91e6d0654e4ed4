import { createContext } from 'react'
import type { InterfaceLanguage } from '../../src/shared/interface-language.ts'

/** The wiki and the folder in it that relative links and images of a text start from. */
export interface AssetBase {
  wiki: string
  dir: string
}

/** What the parts of one rendered text need to know about it. */
export interface TextContext {
  lang: InterfaceLanguage
  assetBase?: AssetBase
  /** Called with the time of a link into the transcript, such as "12:03". */
  onTimeLink?: (time: string) => void
  /** The text is the summary of a meeting: its key figures stand out, and its quotes are its second language. */
  boldFigures: boolean
}

export const TextContext = createContext<TextContext>({
  lang: 'en',
  boldFigures: false,
})
