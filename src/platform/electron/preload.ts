// Runs before each page of the interface and gives it the bridge to the core.

import { contextBridge, ipcRenderer, webUtils } from 'electron'
import { createBridge } from '../../../bridge/ombrel.ts'

contextBridge.exposeInMainWorld(
  'ombrel',
  createBridge({
    ask: (channel, args) => ipcRenderer.invoke(channel, ...args),
    listen(channel, listener) {
      const hear = (_event: unknown, ...payload: unknown[]) => listener(...payload)
      ipcRenderer.on(channel, hear)
      return () => {
        ipcRenderer.off(channel, hear)
      }
    },
    tell: (channel) => ipcRenderer.send(channel),
    pathForFile: (file) => webUtils.getPathForFile(file),
  }),
)
