// The menu bar, and the menu that a right click opens in a text. Electron's own menu bar is in English, and can reload a page while
// the user is typing in it. For texts, it has no menu.

import {
  app,
  type BrowserWindow,
  type ContextMenuParams,
  Menu,
  type MenuItemConstructorOptions,
} from 'electron'
import type { InterfaceLanguage } from '../../shared/interface-language.ts'

/** The names of the menus, and those of their items by Electron's name for what they do. */
const TEXTS = {
  en: {
    about: 'About',
    services: 'Services',
    hide: 'Hide',
    hideOthers: 'Hide Others',
    unhide: 'Show All',
    quit: 'Quit',
    editMenu: 'Edit',
    undo: 'Undo',
    redo: 'Redo',
    cut: 'Cut',
    copy: 'Copy',
    paste: 'Paste',
    pasteAndMatchStyle: 'Paste and Match Style',
    selectAll: 'Select All',
    viewMenu: 'View',
    resetZoom: 'Actual Size',
    zoomIn: 'Zoom In',
    zoomOut: 'Zoom Out',
    togglefullscreen: 'Full Screen',
    toggleDevTools: 'Developer Tools',
    window: 'Window',
    minimize: 'Minimize',
    zoom: 'Zoom',
    close: 'Close Window',
    front: 'Bring All to Front',
    help: 'Help',
    getHelp: 'Get help',
  },
  zh: {
    about: '关于',
    services: '服务',
    hide: '隐藏',
    hideOthers: '隐藏其他',
    unhide: '全部显示',
    quit: '退出',
    editMenu: '编辑',
    undo: '撤销',
    redo: '重做',
    cut: '剪切',
    copy: '拷贝',
    paste: '粘贴',
    pasteAndMatchStyle: '粘贴并匹配样式',
    selectAll: '全选',
    viewMenu: '显示',
    resetZoom: '实际大小',
    zoomIn: '放大',
    zoomOut: '缩小',
    togglefullscreen: '全屏幕',
    toggleDevTools: '开发者工具',
    window: '窗口',
    minimize: '最小化',
    zoom: '缩放',
    close: '关闭窗口',
    front: '前置全部窗口',
    help: '帮助',
    getHelp: '获取帮助',
  },
}

const LINE = { type: 'separator' } as const

interface MenuBar {
  language(): InterfaceLanguage
  openHelp(): void
}

let menuBar: MenuBar = { language: () => 'en', openHelp: () => {} }

export async function showMenuBar(shown: MenuBar): Promise<void> {
  menuBar = shown
  await app.whenReady()
  // Run from its sources, the application would be introduced as Electron.
  app.setAboutPanelOptions({ applicationName: app.name, applicationVersion: app.getVersion(), version: '' })
  drawMenuBar()
}

/** Has to be called again when the language has changed. */
export function drawMenuBar(): void {
  const texts = TEXTS[menuBar.language()]
  const item = (role: Exclude<keyof typeof texts, 'getHelp'>) => ({ role, label: texts[role] })
  const ofOmbrel = (role: 'about' | 'hide' | 'quit') => ({ role, label: `${texts[role]} ${app.name}` })
  const developerTools = app.isPackaged ? [] : [LINE, item('toggleDevTools')]
  const menus: MenuItemConstructorOptions[] = [
    {
      label: app.name,
      submenu: [
        ofOmbrel('about'),
        LINE,
        item('services'),
        LINE,
        ofOmbrel('hide'),
        item('hideOthers'),
        item('unhide'),
        LINE,
        ofOmbrel('quit'),
      ],
    },
    {
      label: texts.editMenu,
      submenu: [
        item('undo'),
        item('redo'),
        LINE,
        item('cut'),
        item('copy'),
        item('paste'),
        item('pasteAndMatchStyle'),
        item('selectAll'),
      ],
    },
    {
      label: texts.viewMenu,
      submenu: [
        item('resetZoom'),
        item('zoomIn'),
        item('zoomOut'),
        LINE,
        item('togglefullscreen'),
        ...developerTools,
      ],
    },
    { ...item('window'), submenu: [item('minimize'), item('zoom'), item('close'), LINE, item('front')] },
    { ...item('help'), submenu: [{ label: texts.getHelp, click: menuBar.openHelp }] },
  ]
  Menu.setApplicationMenu(Menu.buildFromTemplate(menus))
}

/** Opens the menu for a selected text or a field. Where a page has a menu of its own, Electron doesn't report the click. */
export function openTextMenu(window: BrowserWindow, clicked: ContextMenuParams): void {
  const { isEditable, editFlags, selectionText, dictionarySuggestions, frame } = clicked
  if (!isEditable && !selectionText.trim()) return
  const page = window.webContents
  const texts = TEXTS[menuBar.language()]
  const spellings = dictionarySuggestions.map((word) => ({
    label: word,
    click: () => page.replaceMisspelling(word),
  }))
  const copy = { label: texts.copy, enabled: editFlags.canCopy, click: () => page.copy() }
  const items = [
    ...spellings,
    ...(spellings.length > 0 ? [LINE] : []),
    { label: texts.cut, enabled: editFlags.canCut, click: () => page.cut() },
    copy,
    { label: texts.paste, enabled: editFlags.canPaste, click: () => page.paste() },
    LINE,
    { label: texts.selectAll, enabled: editFlags.canSelectAll, click: () => page.selectAll() },
  ]
  // On a Mac, the system adds what it can do with the text, for which it needs the frame.
  Menu.buildFromTemplate(isEditable ? items : [copy]).popup({ window, frame: frame ?? undefined })
}
