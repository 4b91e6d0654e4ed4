// What a system lets trusted programs do everywhere: hear the keys that mean something by themselves, and paste. Here
// they connect to a socket in the desk's folder, which nobody but the user can open. They get lines such as "Control down",
// and "paste failed" where nothing has taken what they had pasted. They send one order, the line "paste".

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
    // One that ends in the middle of a line has ended.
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
  // One of an earlier run that was killed would be in the way.
  try {
    rmSync(path, { force: true })
  } catch {
    // On a disk that takes nothing the server says so.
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
