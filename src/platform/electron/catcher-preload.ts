// The bridge for the transparent windows that catch clicks beside the popover. They can only hide the popover.

import { contextBridge, ipcRenderer } from 'electron'

contextBridge.exposeInMainWorld('ombrel', {
  win: { hidePopover: () => ipcRenderer.invoke('win:hidePopover') },
})
