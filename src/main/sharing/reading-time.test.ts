/*
 * Gives testReadingTime a function for each way a text passes through sharing: as a document, as a
 * received page and as notes in an email. Each puts the given text wherever the parsers on its way
 * look for patterns.
 */
import { testReadingTime } from '../../testing/hostile-texts.ts'
import { imagesIn } from './linked-images.ts'
import { notesEmail } from './notes/notes-email.ts'
import { notesParts } from './notes/notes-parts.ts'
import { pageFileContent, pathForPage, readSharedPage } from './received/shared-page.ts'
import { textAsMarkdown } from './text-as-markdown.ts'

testReadingTime({
  'a document that is shared': textAsMarkdown,
  'a page that somebody shares': (text) => {
    // The text stands both in the first heading, which pageFileContent compares with the title,
    // and below it.
    const markdown = `# ${text}\n${text}`
    const sent = { owner_email: text, title: text, kind: text, shared_at: text, updated_at: text, markdown }
    const page = readSharedPage(text, { ...sent, assets: [{ name: text, data: text }] })
    // The last link has no closing bracket, so imagesIn has to give up on it by itself.
    return [
      pageFileContent(page, new Map([['a', 'b']])),
      pathForPage(page),
      imagesIn(markdown),
      imagesIn(`![](assets/${text}`),
    ]
  },
  'notes for other people': (text) => {
    const lines = [`## ${text}`, `- **${text}`, `- **a** ${text}`, `  - ${text}`, text]
    const meeting = { summary: lines.join('\n'), actionItems: [text], waitingOn: [text], followUps: [text] }
    const sections = {
      summary: true,
      decisions: true,
      actions: true,
      followUps: true,
      notes: true,
      transcript: false,
    }
    return notesEmail(meeting, notesParts(meeting, ''), sections, text, {
      lang: 'en',
      when: '',
      attendees: [],
    })
  },
})
