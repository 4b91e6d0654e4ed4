// On a Mac, the helper programs of dictation hear the modifier keys in every application, and can paste there. For the desk they
// connect to a socket in its folder, which only this user can open. They receive lines such as "Control down", send the line
// "paste" to paste what is on the clipboard, and receive "paste failed" if no field has taken the text.

import { rmSync } from 'node:fs'
import { createServer, type Socket } from 'node:net'
import { deskPath } from './desk-folder.ts'

export interface Keyboard {
  tell(key: string, isDown: boolean): void
  close(): void
}

export function shareKeyboard(paste: () => Promise<boolean>): Keyboard {
  const programs = new Set<Socket>()
  const server = createServer((program) => {
    programs.add(program)
    program.on('close', () => programs.delete(program))
    // An error only means that the program has ended, which "close" reports too.
    program.on('error', () => {})
    program.setEncoding('utf8')
    program.on('data', async (orders: string) => {
      for (const order of orders.split('\n')) {
        if (order === 'paste' && !(await paste())) program.write('paste failed\n')
      }
    })
  })
  server.on('error', (error) => console.warn('[desk] other programs get no keys:', error))
  const path = deskPath('keyboard')
  // If an earlier run was killed, its socket is still there and would be in the way.
  try {
    rmSync(path, { force: true })
  } catch {
    // If the disk can't be written, the error of the server says so.
  }
  server.listen(path).unref()
  return {
    tell(key, isDown) {
      for (const program of programs) program.write(`${key} ${isDown ? 'down' : 'up'}\n`)
    },
    close() {
      server.close()
      for (const program of programs) program.destroy()
    },
  }
}
