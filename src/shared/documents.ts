// Which files count as documents, for file pickers, drops and attachments, and how each kind is read.

interface DocumentFormat {
  /** What reads the text here: one of our own readers, or the system. With "none" only the converter can read the file. */
  reader: 'text' | 'html' | 'pdf' | 'docx' | 'pptx' | 'xlsx' | 'system' | 'none'
  /** The converter of the local service can read the file too, and keeps its headings and tables. */
  isConverted?: true
  /** The original is kept beside the page that is made of it, and the user can open it from there with another program. */
  isKept?: true
  /** How a text file is written. Without this, its characters have no special meaning. */
  written?: 'markdown' | 'code'
  /** What sentences to the user call such a file. */
  called?: string
}

const TEXT: DocumentFormat = { reader: 'text', isKept: true }
/** The original isn't kept: the program that opens such a file might run it. */
const SOURCE: DocumentFormat = { reader: 'text', written: 'code' }
const LEFT_TO_CONVERTER: DocumentFormat = { reader: 'none', isConverted: true }

/** The formats by their file extensions. */
const FORMATS = new Map(
  Object.entries<DocumentFormat>({
    txt: TEXT,
    md: { ...TEXT, written: 'markdown' },
    markdown: { ...TEXT, written: 'markdown' },
    csv: TEXT,
    tsv: SOURCE,
    json: { ...TEXT, written: 'code' },
    log: SOURCE,
    yaml: SOURCE,
    yml: SOURCE,
    xml: { ...TEXT, written: 'code' },
    toml: SOURCE,
    ini: SOURCE,
    sql: SOURCE,
    ts: SOURCE,
    tsx: SOURCE,
    js: SOURCE,
    jsx: SOURCE,
    py: SOURCE,
    rs: SOURCE,
    go: SOURCE,
    java: SOURCE,
    rb: SOURCE,
    sh: SOURCE,
    pdf: { reader: 'pdf', isConverted: true, isKept: true, called: 'PDF' },
    docx: { reader: 'docx', isConverted: true, isKept: true, called: 'Word document' },
    doc: { reader: 'system', isKept: true },
    rtf: { reader: 'system', isKept: true },
    odt: { reader: 'system', isKept: true },
    pptx: { reader: 'pptx', isConverted: true, isKept: true, called: 'presentation' },
    xlsx: { reader: 'xlsx', isConverted: true, isKept: true, called: 'spreadsheet' },
    xls: { ...LEFT_TO_CONVERTER, isKept: true },
    epub: LEFT_TO_CONVERTER,
    msg: LEFT_TO_CONVERTER,
    ipynb: LEFT_TO_CONVERTER,
    html: { reader: 'html', isConverted: true, isKept: true, called: 'web page' },
    htm: { reader: 'html', isConverted: true, isKept: true, called: 'web page' },
  }),
)

export const DOC_EXTS = [...FORMATS.keys()]

/** The accept list of a file picker in a page. */
export const DOC_ACCEPT = DOC_EXTS.map((extension) => `.${extension}`).join(',')

/** The formats as sentences name them to the user and to the model. */
export const DOC_FORMATS_LABEL = 'PDF, Word, PowerPoint, Excel, EPUB, Markdown, TXT, CSV, HTML…'

/** The pictures that a page can show, by their extension. */
export const IMAGE_TYPES = new Map([
  ['png', 'image/png'],
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['webp', 'image/webp'],
  ['gif', 'image/gif'],
])

/** The extension of a file name or path in lower case, without the dot; empty when there is none. */
export function extOf(name: string): string {
  return /\.([^./\\]+)$/.exec(name)?.[1]?.toLowerCase() ?? ''
}

export function formatOf(name: string): DocumentFormat | undefined {
  return FORMATS.get(extOf(name))
}

export function isTextDoc(name: string): boolean {
  return formatOf(name)?.reader === 'text'
}

export function isDocFile(name: string): boolean {
  return formatOf(name) !== undefined
}

/** Whether a file may be kept beside a page and opened from there with another program. */
export function isOpenable(name: string): boolean {
  const extension = extOf(name)
  // Presentations in the old format can't be read here, but other programs put them there.
  return formatOf(name)?.isKept === true || IMAGE_TYPES.has(extension) || extension === 'ppt'
}
