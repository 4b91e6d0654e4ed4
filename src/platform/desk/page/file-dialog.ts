import type { DialogView, FolderEntry, FolderView } from '../wire.ts'
import { element } from './element.ts'
import { createFileList } from './file-list.ts'
import { createFolder, openFolder, pathIn } from './folders.ts'
import { say } from './words.ts'

const SAVE = { en: 'Save', zh: '保存' }
const REPLACE = { en: 'Replace', zh: '替换' }
const CHOOSE = { en: 'Choose', zh: '选择' }
const OPEN = { en: 'Open', zh: '打开' }
const NEW_FOLDER = { en: 'New Folder', zh: '新建文件夹' }

type FileDialogView = Exclude<DialogView, { kind: 'question' }>

/** A dialog in which the user chooses files, folders or the place for a new file on the machine where the core runs. */
export function createFileDialog(
  view: FileDialogView,
  answer: (paths: string[] | string | null) => void,
): HTMLDialogElement {
  const isSaving = view.kind === 'save'
  const wantsFolders = view.kind === 'open' && view.folders === true
  const mayCreateFolder = isSaving || (view.kind === 'open' && view.mayCreateFolder === true)
  const title = view.title ?? say(SAVE)
  const extensions = (view.filters ?? []).flatMap((filter) => filter.extensions)
  const takesAll = extensions.length === 0 || extensions.includes('*')
  let folder: FolderView | null = null
  /** Ends when the folder that was opened last is shown. */
  let shown = Promise.resolve()

  const list = createFileList({
    mayTakeMany: view.kind === 'open' && view.multiple === true,
    mayChoose: ({ name, isFolder }) => isFolder || (!wantsFolders && (takesAll || isOfKind(name))),
    choiceChanged,
    open: (entry) => (entry.isFolder ? enter(entry) : finish()),
    goUp,
  })
  const name = element('input', {
    className: 'file-name',
    ariaLabel: say({ en: 'File name', zh: '文件名' }),
    spellcheck: false,
  })
  const path = element('input', {
    className: 'path',
    ariaLabel: say({ en: 'Folder', zh: '文件夹' }),
    spellcheck: false,
    // The first folder would replace what the user types before it is here.
    disabled: true,
  })
  const enclosing = say({ en: 'Enclosing folder', zh: '上一级文件夹' })
  const up = element(
    'button',
    { className: 'up', ariaLabel: enclosing, title: enclosing, onclick: goUp },
    '↑',
  )
  const note = element('p', { className: 'note', role: 'status' })
  const choose = element('button', { className: 'primary', onclick: finish })
  const cancel = element('button', { onclick: () => answer(null) }, say({ en: 'Cancel', zh: '取消' }))
  const newFolder = element('button', { hidden: true, onclick: askFolderName }, say(NEW_FOLDER))
  const folderName = element('input', {
    className: 'folder-name',
    ariaLabel: say({ en: 'Name of the new folder', zh: '新文件夹的名称' }),
    hidden: true,
  })

  name.hidden = !isSaving
  name.value = isSaving ? view.name : ''
  name.oninput = showChoice
  name.onkeydown = onEnter(finish)
  path.onkeydown = onEnter(() => show(openFolder(path.value)))
  folderName.onkeydown = onEnter(() => show(createFolder(folder!.path, folderName.value)))
  show(openFolder((isSaving && view.folder) || ''))

  return element(
    'dialog',
    { className: 'file-dialog', ariaLabel: title },
    element('h1', {}, title),
    name,
    element('div', { className: 'place' }, up, path),
    list.element,
    note,
    element(
      'div',
      { className: 'buttons' },
      choose,
      cancel,
      element('span', { className: 'gap' }),
      folderName,
      newFolder,
    ),
  )

  function show(opening: Promise<FolderView>): void {
    shown = draw(opening)
  }

  async function draw(opening: Promise<FolderView>): Promise<void> {
    try {
      folder = await opening
    } catch (error) {
      note.textContent = (error as Error).message
      return
    } finally {
      path.disabled = false
    }
    path.value = folder.path
    up.disabled = folder.parent === null
    folderName.hidden = true
    newFolder.hidden = !mayCreateFolder
    list.show(folder.entries)
    if (folder.chosen) list.choose(folder.chosen)
    if (!isSaving) list.element.focus()
  }

  function enter(entry: FolderEntry): void {
    show(openFolder(pathIn(folder!, entry.name)))
  }

  function goUp(): void {
    if (folder?.parent) show(openFolder(folder.parent))
  }

  function askFolderName(): void {
    newFolder.hidden = true
    folderName.hidden = false
    folderName.value = say(NEW_FOLDER)
    folderName.select()
  }

  function choiceChanged(): void {
    const [entry] = list.chosen()
    // What the user chooses counts, and no longer a path that they have typed before.
    if (entry) path.value = folder!.path
    if (isSaving && entry && !entry.isFolder) name.value = entry.name
    showChoice()
  }

  function showChoice(): void {
    const isReplacing = isSaving && (folder?.entries.some((entry) => entry.name === fileName()) ?? false)
    if (isReplacing) {
      note.textContent = say({
        en: `“${fileName()}” is already there and will be replaced.`,
        zh: `「${fileName()}」已经存在，会被替换。`,
      })
    } else if (takesAll || wantsFolders) {
      note.textContent = ''
    } else {
      note.textContent = say({
        en: `Files that end in ${extensions.join(', ')}`,
        zh: `以 ${extensions.join('、')} 结尾的文件`,
      })
    }
    choose.textContent = isSaving ? say(isReplacing ? REPLACE : SAVE) : chooseLabel()
    choose.disabled = isSaving ? name.value.trim() === '' : !wantsFolders && list.chosen().length === 0
  }

  function chooseLabel(): string {
    const isWayIn = !wantsFolders && list.chosen()[0]?.isFolder
    return (!isWayIn && view.kind === 'open' && view.button) || say(wantsFolders ? CHOOSE : OPEN)
  }

  function isOfKind(file: string): boolean {
    return extensions.some((extension) => file.toLowerCase().endsWith(`.${extension.toLowerCase()}`))
  }

  /** The name that the user has typed. If its extension is missing, the first one that is allowed is added. */
  function fileName(): string {
    const wanted = name.value.trim().replaceAll(/[/\\]/g, '-')
    return takesAll || isOfKind(wanted) ? wanted : `${wanted}.${extensions[0]}`
  }

  async function finish(): Promise<void> {
    await shown
    if (!folder || choose.disabled) return
    // The user may have typed another path without opening it. Then that folder is opened first, so that they see it.
    if (path.value !== folder.path) return show(openFolder(path.value))
    const chosen = list.chosen()
    const fitting = chosen.filter((entry) => entry.isFolder === wantsFolders)
    if (isSaving) answer(pathIn(folder, fileName()))
    else if (fitting.length > 0) answer(fitting.map((entry) => pathIn(folder!, entry.name)))
    else if (wantsFolders) answer([folder.path])
    else enter(chosen[0]!)
  }
}

function onEnter(action: () => void): (event: KeyboardEvent) => void {
  return (event) => {
    if (event.key !== 'Enter' || event.isComposing) return
    event.preventDefault()
    action()
  }
}
