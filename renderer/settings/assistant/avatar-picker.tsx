/*
 * Shows a dialog with one tab of faces at a time, in a grid that can be used with the arrow keys.
 * The chosen face belongs to the caller: it comes in as `avatar`, and a pick goes out through
 * onPick without closing anything here. Only the open tab is kept here, as state for drawing and
 * in a module variable for the next opening. Each face draws its own thumbnail, either from the
 * map of animals or by generating it.
 */
import * as ToggleGroup from 'radix-ui/toggle-group'
import { type KeyboardEvent, useEffect, useState } from 'react'
import { takeAnswer } from '../../app/late-answers.ts'
import { ANIMAL_AVATARS } from '../../avatar/animals.ts'
import { generatedAvatarUri } from '../../avatar/generated-avatar.ts'
import { Button } from '../../ui/button.tsx'
import { classes } from '../../ui/classes.ts'
import { Choice } from '../../ui/fields/choice.tsx'
import { useLanguage } from '../../ui/language.ts'
import { Dialog } from '../../ui/overlays/dialog.tsx'
import { facesOf, TABS, type Tab, tabOf } from './avatar-choices.ts'

/**
 * Must match `grid-cols-8` in the grid's classes, or the up and down keys would land in another
 * column.
 */
const COLUMNS = 8
/**
 * Twice the 52 px that `size-13` gives by Tailwind's default scale, which keeps faces sharp on
 * screens with double density.
 */
const DRAWN_PX = 104

const TEXTS = {
  en: {
    title: 'Choose a face',
    show: 'Show',
    tabs: {
      female: 'Women',
      male: 'Men',
      sketch: 'Sketch',
      animal: 'Animals',
      robot: 'Robots',
      pixel: 'Pixel',
    } satisfies Record<Tab, string>,
    upload: 'Upload your own…',
  },
  zh: {
    title: '选一张脸',
    show: '显示',
    tabs: {
      female: '女生',
      male: '男生',
      sketch: '手绘',
      animal: '动物',
      robot: '机器人',
      pixel: '像素',
    } satisfies Record<Tab, string>,
    upload: '上传自己的图片…',
  },
}

/** The tab that was open last, for avatars that belong to no tab. */
let lastTab: Tab = 'female'

interface AvatarPickerProps {
  avatar: string
  /**
   * Also gets the current face: the toggle group reports an empty value when the chosen face is
   * pressed again, and the picker passes on `avatar` instead.
   */
  onPick: (avatar: string) => void
  onUpload: () => void
  onClose: () => void
}

export function AvatarPicker({ avatar, onPick, onUpload, onClose }: AvatarPickerProps) {
  const language = useLanguage()
  const texts = TEXTS[language]
  // Worked out only on mounting, so a later change of `avatar` doesn't switch the tab under the
  // user.
  const [tab, setTab] = useState(() => tabOf(avatar) ?? lastTab)
  const faces = facesOf(tab, avatar)

  function show(next: Tab) {
    // The module variable outlives the dialog, which the state doesn't.
    lastTab = next
    setTab(next)
  }

  // The key on the group makes React build a new one for each tab, so the scroll position of the
  // last tab isn't carried over. A face from another tab gives the value '', which marks none.
  return (
    <Dialog
      open
      width="md"
      title={texts.title}
      onClose={onClose}
      footer={<Button onClick={onUpload}>{texts.upload}</Button>}
    >
      <Choice
        label={texts.show}
        value={tab}
        options={TABS.map((value) => ({ value, label: texts.tabs[value] }))}
        onChange={show}
      />
      <ToggleGroup.Root
        key={tab}
        type="single"
        aria-label={texts.tabs[tab]}
        value={faces.includes(avatar) ? avatar : ''}
        onValueChange={(picked) => onPick(picked || avatar)}
        onKeyDownCapture={moveByRows}
        className="mt-4 grid h-96 auto-rows-min grid-cols-8 justify-items-center gap-y-2 overflow-y-auto p-1"
      >
        {faces.map((face, index) => (
          <ToggleGroup.Item
            key={face}
            value={face}
            {...nameOf(face, `${texts.tabs[tab]} ${index + 1}`)}
            ref={face === avatar ? bringIntoView : undefined}
            className="size-13 overflow-hidden rounded-full bg-ink/5 transition-shadow hover:outline-2 hover:outline-ink/25 data-[state=on]:outline-2 data-[state=on]:outline-offset-2 data-[state=on]:outline-ink"
          >
            <Thumbnail face={face} />
          </ToggleGroup.Item>
        ))}
      </ToggleGroup.Root>
    </Dialog>
  )
}

/**
 * Defined outside the component so that the ref stays the same function. An inline one would be
 * called again after each render and scroll the grid back. React can pass null when the face goes
 * away.
 */
const bringIntoView = (face: HTMLElement | null) => face?.scrollIntoView({ block: 'center' })

/** Animals are called by their names, other faces by their place in the tab. */
function nameOf(face: string, place: string) {
  const [, animal] = /^asset:animal:(.*)$/.exec(face) ?? []
  return animal ? { 'aria-label': animal, title: animal } : { 'aria-label': place }
}

/** Moves the focus to the next or previous row with the arrow keys. The library only knows the keys to the left and right. */
function moveByRows(event: KeyboardEvent<HTMLElement>) {
  // Other keys give undefined and are left to the toggle group.
  const step = { ArrowDown: COLUMNS, ArrowUp: -COLUMNS }[event.key]
  if (!step) return
  // Keeps the grid from scrolling by itself; stopping the event in the capture phase keeps it from
  // the handlers further in.
  event.preventDefault()
  event.stopPropagation()
  const faces = [...event.currentTarget.querySelectorAll<HTMLElement>('button')]
  // From index 3, down leads to 11. Up would lead to -5, where there is no face, so the focus
  // stays; the same holds past the end.
  faces[faces.indexOf(event.target as HTMLElement) + step]?.focus()
}

function Thumbnail({ face }: { face: string }) {
  const [, animal] = /^asset:animal:(.*)$/.exec(face) ?? []
  const [drawn, setDrawn] = useState<string>()
  useEffect(() => {
    if (animal) return
    // 'dicebear:bottts:gallery-4' gives the style 'bottts' and the seed 'gallery-4'.
    const [, style = '', seed = ''] = face.split(':')
    // What takeAnswer returns becomes the effect's cleanup, which runs when the face changes or
    // the thumbnail goes away.
    return takeAnswer(generatedAvatarUri(style, seed, DRAWN_PX), setDrawn)
  }, [face, animal])
  const src = animal ? ANIMAL_AVATARS.get(animal) : drawn
  // The size is set on the surrounding button, so the grid doesn't shift when the picture arrives.
  if (!src) return null
  return (
    <img
      src={src}
      alt=""
      draggable={false}
      className={classes('size-full', animal ? 'object-contain p-1.5' : 'object-cover')}
    />
  )
}
