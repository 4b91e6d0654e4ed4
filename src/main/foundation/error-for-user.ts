import type { Texts } from '../../shared/interface-language.ts'

/**
 * An error that tells the user why something can't be done. Pages show it in the language of the interface. Its message
 * is for logs and language models: the English text, or what another program has said.
 */
export class ErrorForUser extends Error {
  readonly texts: Texts

  constructor(texts: Texts, { message = texts.en, ...options }: ErrorOptions & { message?: string } = {}) {
    super(message, options)
    this.texts = texts
  }
}
