import { createContext } from 'react'
import type { InterfaceLanguage } from '../../src/shared/interface-language.ts'

/** The wiki and the folder in it from which the relative links and images of a text are read. */
export interface AssetBase {
  wiki: string
  dir: string
}

/** What links, images and other parts of a text need to know about the whole text. */
export interface TextContext {
  lang: InterfaceLanguage
  assetBase?: AssetBase
  /** Called with the time of a link into the transcript, such as "12:03". */
  onTimeLink?: (time: string) => void
  /** Whether the text is the summary of a meeting. Its key figures are then bold, and its quotes are in its second language. */
  boldFigures: boolean
}

export const TextContext = createContext<TextContext>({
  lang: 'en',
  boldFigures: false,
})
