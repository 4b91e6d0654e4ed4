import { testReadingTime } from '../../testing/hostile-texts.ts'
import { clipPageText } from './import-clip.ts'
import { applyMeta, mailboxItem, oneLine, type PhoneItem } from './phone-item.ts'
import { notesWithPhotos, phonePhotos } from './phone-photos.ts'

const CLIP: PhoneItem = {
  id: 'a',
  kind: 'clips',
  isEncrypted: true,
  kid: '',
  files: [],
  uploadedAt: '',
  title: '',
  day: '',
  source: '',
  url: '',
}

testReadingTime({
  'what the phone sends': (text) => [
    mailboxItem({ id: text, files: [{ name: text }] }, 'clips'),
    oneLine(text, 200),
    clipPageText({ ...CLIP, url: text }, `# ${text}`),
    notesWithPhotos(text, phonePhotos('[{"file":"photo-1.jpg"}]')),
    applyMeta({ ...CLIP, files: [] }, JSON.stringify({ files: [], title: text, url: `https://${text}` })),
  ],
})
