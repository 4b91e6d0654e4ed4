import type { Texts } from '../../shared/interface-language.ts'

/**
 * An error that tells the user why something can't be done. Pages show it in the language of the interface. Its message
 * is English, for logs and language models.
 */
export class ErrorForUser extends Error {
  readonly texts: Texts

  constructor(texts: Texts, options?: ErrorOptions) {
    super(texts.en, options)
    this.texts = texts
  }
}
