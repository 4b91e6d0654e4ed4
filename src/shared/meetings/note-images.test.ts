import { expect, test } from 'vitest'
import {
  joinNoteImages,
  NOTE_IMAGE_REL_RE,
  noteImageMarkdown,
  noteImageRefs,
  notesWithoutImages,
  splitNoteImages,
} from './note-images.ts'

const one = noteImageMarkdown('images/note-1a.png')
const two = '![the plan](images/note-2b.jpeg)'
const web = '![logo](https://example.com/images/note-1.svg)'

test('finds and hides only pictures that were pasted into the notes', () => {
  const notes = ['Hello', one, `see ${two}`, web, one].join('\n')
  expect(noteImageRefs(notes)).toEqual(['images/note-1a.png', 'images/note-2b.jpeg'])
  expect(notesWithoutImages(notes)).toBe(`Hello\n[image]\nsee [image]\n${web}\n[image]`)
})

test.each(['first line\nsecond', 'a\n', '', 'a\n\n'])(
  'the text %j is the same after it was stored with pictures and read again',
  (text) => {
    const stored = joinNoteImages(text, [one, two, one])
    expect(stored).toBe(`${text}\n\n${one}\n${two}\n`)
    expect(splitNoteImages(stored)).toEqual({ text, images: [one, two] })
  },
)

test('pictures on lines of their own are taken out of the text, and a text without any stays as it is', () => {
  expect(splitNoteImages(`a\n  ${one}\nb`)).toEqual({ text: 'a\nb', images: [one] })
  expect(splitNoteImages(`a ${one}\n`)).toEqual({ text: `a ${one}\n`, images: [] })
  expect(joinNoteImages('a\n', [])).toBe('a\n')
})

test('only a path to a picture of the notes is accepted', () => {
  expect(NOTE_IMAGE_REL_RE.test('images/note-1a.png')).toBe(true)
  const others = [
    '../images/note-1a.png',
    'images/note-1a.svg',
    'images/note-1a.PNG',
    'images/note-../x.png',
    `images/note-${'x'.repeat(65)}.png`,
    'images/note-1a.png\n',
  ]
  expect(others.filter((path) => NOTE_IMAGE_REL_RE.test(path))).toEqual([])
})
