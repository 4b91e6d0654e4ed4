// Which files count as documents, for file pickers, drops and the reading of attachments.

/** Read as plain text. */
const TEXT_DOC_EXTS =
  'txt md markdown csv tsv json log yaml yml xml toml ini sql ts tsx js jsx py rs go java rb sh'.split(' ')

/** Need a conversion to text first. */
const RICH_DOC_EXTS = 'pdf docx doc rtf odt pptx xlsx xls epub msg ipynb html htm'.split(' ')

export const DOC_EXTS = [...TEXT_DOC_EXTS, ...RICH_DOC_EXTS]

/** Originals that are kept beside their page, and may be opened from it with another program. */
export const OPENABLE_EXT: readonly string[] =
  'pdf docx doc pptx ppt xlsx xls csv rtf odt txt md markdown html htm json xml png jpg jpeg webp gif'.split(
    ' ',
  )

/** The accept list of a file picker in a page. */
export const DOC_ACCEPT = DOC_EXTS.map((extension) => `.${extension}`).join(',')

export const DOC_FORMATS_LABEL = 'PDF, Word, PowerPoint, Excel, EPUB, Markdown, TXT, CSV, HTML…'

/** The extension of a file name or path in lower case, without the dot; empty when there is none. */
export function extOf(name: string): string {
  return /\.([^./\\]+)$/.exec(name)?.[1]?.toLowerCase() ?? ''
}

export function isTextDoc(name: string): boolean {
  return TEXT_DOC_EXTS.includes(extOf(name))
}

export function isDocFile(name: string): boolean {
  return DOC_EXTS.includes(extOf(name))
}
