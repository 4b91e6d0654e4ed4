// Loads the face that the user has chosen for the assistant. All avatars on a page share it, so they change at the same moment.

import { ASSISTANT_DEFAULTS } from '../../src/shared/defaults.ts'
import { newestOnly } from '../app/late-answers.ts'
import { recall, remember } from '../app/remembered.ts'
import { ombrel } from '../ombrel.ts'

type Face =
  | { kind: 'photo' | 'portrait' | 'animal'; src: string }
  | { kind: 'emoji'; text: string }
  | { kind: 'mark' }
  /** The face is still being loaded for the first time. */
  | { kind: 'blank' }

/** The last generated portrait is stored for all windows, so that the small ones need not load the code that generates it. */
const PORTRAIT_KEY = 'ombrel.portrait'

let portrait = recall<Portrait>(PORTRAIT_KEY)
let face: Face = portrait ? { kind: 'portrait', src: portrait.src } : { kind: 'blank' }
let isFollowed = false
const begin = newestOnly()
const watchers = new Set<() => void>()

export const currentFace = () => face

export function watchFace(onChange: () => void): () => void {
  if (!isFollowed) ombrel.avatar.onChanged(load)
  isFollowed = true
  watchers.add(onChange)
  void load()
  return () => watchers.delete(onChange)
}

async function load() {
  const isNewest = begin()
  const settings = await ombrel.settings.getAssistant().catch(() => null)
  const loaded = await faceOf(settings?.avatar || ASSISTANT_DEFAULTS.avatar).catch(
    (): Face => ({ kind: 'mark' }),
  )
  if (!isNewest()) return
  face = loaded
  if (face.kind !== 'portrait') rememberPortrait(null)
  for (const onChange of watchers) onChange()
}

async function faceOf(avatar: string): Promise<Face> {
  if (avatar === 'logo') return faceOf(ASSISTANT_DEFAULTS.avatar)
  if (avatar.startsWith('dicebear:')) return { kind: 'portrait', src: await drawPortrait(avatar) }
  if (avatar.startsWith('emoji:')) return { kind: 'emoji', text: avatar.slice('emoji:'.length) }
  if (avatar === 'image') return pictureFace('photo', await ombrel.avatar.image())
  const [, animal] = /^asset:animal:(.*)$/.exec(avatar) ?? []
  const { ANIMAL_AVATARS } = await import('./animals.ts')
  return pictureFace('animal', ANIMAL_AVATARS.get(animal ?? ''))
}

function pictureFace(kind: 'photo' | 'animal', src: string | undefined): Face {
  return src ? { kind, src } : { kind: 'mark' }
}

async function drawPortrait(avatar: string): Promise<string> {
  if (portrait?.avatar === avatar) return portrait.src
  const [, style = '', seed = 'ombrel'] = avatar.split(':')
  const { generatedAvatarUri } = await import('./generated-avatar.ts')
  const src = await generatedAvatarUri(style, seed)
  rememberPortrait({ avatar, src })
  return src
}

interface Portrait {
  avatar: string
  src: string
}

function rememberPortrait(drawn: Portrait | null) {
  portrait = drawn
  remember(PORTRAIT_KEY, drawn)
}
