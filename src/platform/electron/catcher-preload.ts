// The transparent windows around the popover can do one thing: hide it.

import { contextBridge, ipcRenderer } from 'electron'

contextBridge.exposeInMainWorld('ombrel', {
  win: { hidePopover: () => ipcRenderer.invoke('win:hidePopover') },
})
