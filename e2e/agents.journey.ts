// Coding agents at work: what the user sees of them, and what becomes of their work when Ombrel ends meanwhile.

import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import type { Ombrel as Bridge } from '../bridge/ombrel.ts'
import { tellAgent } from '../stand-ins/testing.ts'
import { ombrel, row, say, useOmbrel } from './journey.ts'

// The tests share one home folder and depend on their order: the routine "Look at the sea" that
// the third test adds is looked up again by the fifth, which therefore can't run alone.
useOmbrel()

async function ask(text: string): Promise<void> {
  await ombrel.goTo('Chat')
  await say(text)
}

/** Makes a folder with one file the workspace of the chat, and returns a function that reads its files. */
async function chooseFolder(): Promise<(name: string) => string | null> {
  // mkdirSync throws when the folder exists, so this function can be called once for each home
  // folder.
  const folder = join(ombrel.home, 'harbour')
  mkdirSync(folder)
  writeFileSync(join(folder, 'index.html'), 'Old')
  // The function given to evaluate runs inside the page and can't see the variables of the test,
  // so the path is handed over as its second argument. The first one, the body element, isn't
  // needed.
  await ombrel
    .window()
    .locator('body')
    .evaluate(async (_, path) => {
      const page = globalThis as unknown as { ombrel: Bridge }
      await page.ombrel.workspaces.create({ path, level: 'edit' })
    }, folder)
  await ombrel.goTo('Chat')
  // The button bears the name of the folder. Waiting for it makes sure that the chat shows the new
  // workspace before a test asks something.
  await ombrel.window().getByRole('button', { name: 'harbour' }).waitFor()
  // A missing file gives null and an empty one gives an empty string, so a test can tell that an
  // undo has removed a file.
  return (name) => {
    const path = join(folder, name)
    return existsSync(path) ? readFileSync(path, 'utf8') : null
  }
}

test('two agents do the same in copies of a folder; one is adopted, and undone again', async () => {
  const read = await chooseFolder()
  // The two agents write different words into the same file, so the text found later shows whose
  // work was adopted.
  tellAgent('claude', { script: 'echo Boats > index.html' })
  tellAgent('codex', { script: 'echo Ships > index.html; echo more > more.html' })
  await ask('@claude @codex write a new start page')
  // Nothing is looked up yet: each use of the returned locator searches the window anew, so one
  // helper serves before and after the buttons of a card change.
  const card = (name: string) => ombrel.window().getByRole('region', { name }).last()
  await card('Codex CLI').getByRole('button', { name: 'Adopt these changes' }).waitFor()
  await card('Claude Code').getByRole('button', { name: 'View changes' }).click()
  await ombrel.window().getByRole('dialog').getByText('Boats').waitFor()
  await ombrel.page.keyboard.press('Escape')
  // Both cards offer their changes by now, yet the folder still has its first text, because the
  // agents have worked in copies.
  expect(read('index.html')).toBe('Old')
  await card('Codex CLI').getByRole('button', { name: 'Adopt these changes' }).click()
  // The files are read once, without retries. The button for undoing has to be there first, as the
  // sign that the adoption is complete.
  await card('Codex CLI').getByRole('button', { name: 'Undo these changes' }).waitFor()
  expect([read('index.html'), read('more.html')]).toEqual(['Ships\n', 'more\n'])
  await card('Codex CLI').getByRole('button', { name: 'Undo these changes' }).click()
  await card('Codex CLI').getByText('Undone').waitFor()
  // The undo has to handle two cases: index.html was overwritten and gets back its text, without
  // the line break that echo adds, and more.html was new and is gone.
  expect([read('index.html'), read('more.html')]).toEqual(['Old', null])
})

test('one agent reviews the work of another, which mends it', async () => {
  // Appending makes a second run change the file once more. With ">" the run that mends the work
  // would write the same text again and leave no difference.
  tellAgent('codex', { script: 'echo Draft >> index.html' })
  // The row below has to count the single item under the first heading, hence "1 must-fix"; "none"
  // under the suggestions must not add to it.
  tellAgent('claude', {
    answer: '## 必须改 / Must fix\n- index.html:1 is a draft\n## 建议 / Suggestions\n- none',
  })
  await ask('@codex write a new start page, then @claude reviews it')
  await row('1 must-fix').waitFor()
  await ombrel.window().getByRole('button', { name: 'Undo the whole round' }).waitFor()
})

test('a routine is given to an agent, which works in a folder of its own', async () => {
  tellAgent('codex', { script: 'echo Calm > sea.md', answer: 'The sea is calm.' })
  await ombrel.goTo('Chat')
  const page = ombrel.window()
  await page.getByRole('button', { name: 'Scheduled' }).click()
  await page.getByRole('button', { name: 'New', exact: true }).click()
  await page.getByRole('textbox', { name: 'What to do' }).fill('Look at the sea')
  await page.getByRole('radio', { name: 'Codex CLI' }).click()
  await page.getByText('On the first run a folder named after the task is made').waitFor()
  await page.getByRole('button', { name: 'Add task' }).click()
  const task = page.getByRole('listitem').filter({ hasText: 'Look at the sea' }).last()
  await task.hover()
  await task.getByRole('button', { name: 'Run once now' }).click()
  await page.getByText('⏰ Look at the sea').waitFor()
  await task.hover()
  await task.getByRole('button', { name: 'Open its folder' }).click()
  // The folder bears the text of the task as its name, as the form has announced, and echo ends
  // its text with a line break.
  expect(readFileSync(join(ombrel.home, 'Ombrel', 'Look at the sea', 'sea.md'), 'utf8')).toBe('Calm\n')
  await ombrel.page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'Undo these changes' }).last().click()
  const written = join(ombrel.home, 'Ombrel', 'Look at the sea', 'sea.md')
  // vi.waitFor gives up after one second unless told otherwise, and the undo gets up to 30 seconds
  // here.
  await vi.waitFor(() => expect(existsSync(written)).toBe(false), 30_000)
})

test('a task that Ombrel’s end has interrupted is run once more, and its card says so', async () => {
  // The file is the sign that the agent is really at work, and the long sleep keeps it there, so
  // that the crash is bound to interrupt it.
  tellAgent('codex', { script: 'touch "$HOME/begun"; sleep 600' })
  await ask('@codex what is in the news?')
  await vi.waitFor(() => expect(existsSync(join(ombrel.home, 'begun'))).toBe(true), 30_000)
  await ombrel.crash()
  // The new answer has to be set before the start, because Ombrel runs the interrupted task again
  // by itself.
  tellAgent('codex', { answer: 'Rain all day.' })
  await ombrel.start()
  await ombrel.goTo('Chat')
  await row('Interrupted when the app quit.').waitFor()
  await row('That task was interrupted by a restart — running it again').waitFor()
  await row('Rain all day.').waitFor()
  // This second restart follows a regular end, after the task was answered. It must not bring the
  // task back once more.
  await ombrel.quit()
  await ombrel.start()
  await ombrel.goTo('Chat')
  await row('Rain all day.').waitFor()
  // count() doesn't wait, so the answer has to be on the screen before. One row means that the
  // task was repeated after the crash and not after the second start.
  expect(await row(/interrupted by a restart/).count()).toBe(1)
})

test('a routine that Ombrel’s end has interrupted can be run again from its card', async () => {
  // The name differs from that of the test before, whose file "begun" is still in the same home
  // folder and would end the waiting at once.
  tellAgent('codex', { script: 'echo Half > sea.md; touch "$HOME/begun-routine"; sleep 600' })
  await ombrel.goTo('Chat')
  const page = ombrel.window()
  await page.getByRole('button', { name: 'Scheduled' }).click()
  const task = page.getByRole('listitem').filter({ hasText: 'Look at the sea' }).last()
  await task.hover()
  await task.getByRole('button', { name: 'Run once now' }).click()
  await vi.waitFor(() => expect(existsSync(join(ombrel.home, 'begun-routine'))).toBe(true), 30_000)
  await ombrel.crash()
  tellAgent('codex', { answer: 'The sea is rough.' })
  await ombrel.start()
  await ombrel.goTo('Chat')
  // The test before has left a row with the same text in this conversation, so the last one is
  // meant.
  await row('Interrupted when the app quit.').last().waitFor()
  await ombrel.window().getByRole('button', { name: 'Try again' }).last().click()
  await row('The sea is rough.').waitFor()
  // The hint to ask for another run would be out of place beside a button that does it. Since
  // count() doesn't wait, this comes after the new answer.
  expect(await ombrel.window().getByText('ask me to run it again').count()).toBe(0)
})

test('the last line that an agent has written is shown while it works, also after the window was loaded again', async () => {
  tellAgent('codex', { script: 'sleep 600' })
  await ask('@codex why is it slow?')
  // The locator isn't tied to one load of the page. It finds the line again after the reload, and
  // later notices that it is gone.
  const line = ombrel.window().getByText('I’ll have a look first.')
  await line.waitFor()
  await ombrel.page.reload()
  await ombrel.goTo('Chat')
  await line.waitFor()
  // The script sleeps for ten minutes, so it is this click, and not the end of the work, that
  // takes the line away.
  await ombrel.window().getByRole('button', { name: 'Stop' }).click()
  await line.waitFor({ state: 'detached' })
})

test('an agent that has to be installed says with which command', async () => {
  // The fault has to be set before "Check again" is clicked, so that the new check meets it.
  for (const program of ['agy', 'cursor-agent'] as const) tellAgent(program, { fault: 'broken' })
  await ombrel.goTo('Chat')
  const page = ombrel.window()
  await page.getByRole('button', { name: 'Team' }).click()
  await page.getByRole('button', { name: 'Check again' }).click()
  // The command is read from the title of the button that copies it. getAttribute waits until the
  // button exists, so no other waiting is needed after the check.
  const command = (name: string) =>
    page.getByRole('button', { name: `Copy reinstall command · ${name}` }).getAttribute('title')
  expect([await command('Antigravity'), await command('Cursor Agent')]).toEqual([
    'curl -fsSL https://antigravity.google/cli/install.sh | bash',
    'curl https://cursor.com/install -fsS | bash',
  ])
  for (const program of ['agy', 'cursor-agent'] as const) tellAgent(program)
})
