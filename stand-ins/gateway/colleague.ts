// A page on which developers can act as a colleague who shares pages with the user.

import { MACHINE_LANGUAGE, say } from '../machine-language.ts'
import { html, type Routes } from '../serving.ts'
import { ASK_AS, page, SIGN_IN_FIRST, withUser } from './pages.ts'
import type { HostedMemory } from './state.ts'

/**
 * The script puts several of these texts between single quotes, so they use ’ as apostrophe: a
 * straight one would end the string and break the script. `stopWhat` and `you` end with a space
 * because a title or an address follows.
 */
const TEXTS = {
  en: {
    heading: 'Share a page',
    from: 'From',
    title: 'Title',
    sampleTitle: 'How we plan a launch',
    text: 'Text',
    share: 'Share it',
    stop: 'Stop sharing',
    stopWhat: 'Stop sharing ',
    stopped: 'Shared no more. Ombrel takes the page away when it looks the next time.',
    shared:
      'Shared. Ombrel fetches it when you open Knowledge, once a minute at most, and else within a quarter of an hour.',
    you: 'You are a colleague here, and share something with ',
  },
  zh: {
    heading: '分享一个页面',
    from: '分享人',
    title: '标题',
    sampleTitle: '我们怎么准备上线',
    text: '正文',
    share: '分享',
    stop: '停止分享',
    stopWhat: '停止分享 ',
    stopped: '已停止分享。Ombrel 下次查看时会移除这个页面。',
    shared: '已分享。打开知识库时 Ombrel 就会取来（最多每分钟一次），否则在一刻钟之内。',
    you: '在这里，你是一位同事，把内容分享给 ',
  },
}
const texts = TEXTS[MACHINE_LANGUAGE]

/**
 * Sample Markdown for the text field. Its lines reach the field exactly as they stand here, so
 * indenting them would change what is shared.
 */
const TEXT = say({
  en: `We freeze the plan two weeks before the day.

## Before the launch

- Priya asks each team for its risks
- Tomas writes the note to our customers`,
  zh: `上线前两周，计划就不再改动。

## 上线之前

- 周岚向每个小组了解风险
- 陈默写好给客户的通知`,
})

/**
 * The form starts hidden and the list empty: the script shows the form if there is a user, and its
 * `show` fills the list.
 */
const BODY = `
<style>
  ul { list-style: none; margin: 24px 0 0; padding: 0; }
  li { display: flex; align-items: center; gap: 12px; padding: 8px 0; border-top: 1px solid var(--line); }
  li span { flex: 1; min-width: 0; }
  li button.quiet { width: auto; margin: 0; padding: 6px 10px; }
</style>
<h1>${texts.heading}</h1>
<p id="state" role="status"></p>
<form hidden>
  <label>${texts.from} <input name="email" type="email" value="priya.nair@northpine.example" required></label>
  <label>${texts.title} <input name="title" value="${texts.sampleTitle}" required></label>
  <label>${texts.text} <textarea name="markdown" rows="7" required>${TEXT}</textarea></label>
  <button>${texts.share}</button>
</form>
<ul></ul>`

/**
 * Reads the list as the user, but shares as the address typed in the form and stops sharing as the
 * `owner_email` of the entry. The colleague's name is the part of the address before the @.
 * `source_key` comes from the title, so sharing the same title again sends the same key. After
 * each change, `show` rebuilds the whole list from the server's answer.
 */
const SCRIPT = `${ASK_AS}
const form = document.querySelector('form')
const state = document.getElementById('state')

const colleague = (email) => ({ name: email.split('@')[0], email })

async function show() {
  const { items } = await ask(user, 'GET', '/v1/shared')
  document.querySelector('ul').replaceChildren(...items.map(({ id, title, owner_email }) => {
    const stop = Object.assign(document.createElement('button'), { className: 'quiet', textContent: '${texts.stop}' })
    stop.setAttribute('aria-label', '${texts.stopWhat}' + title)
    stop.onclick = async () => {
      await ask(colleague(owner_email), 'DELETE', '/v1/share/' + id)
      state.textContent = '${texts.stopped}'
      await show()
    }
    const item = document.createElement('li')
    item.append(Object.assign(document.createElement('span'), { textContent: title }), stop)
    return item
  }))
}

form.onsubmit = async (event) => {
  event.preventDefault()
  const { email, title, markdown } = Object.fromEntries(new FormData(form))
  const fields = { kind: 'page', source_key: 'page:' + title, title, markdown, assets: [], recipients: [user.email] }
  const { detail } = await ask(colleague(email), 'POST', '/v1/share', fields)
  state.textContent = detail ?? '${texts.shared}'
  await show()
}
form.hidden = !user
state.textContent = user
  ? '${texts.you}' + user.email + '${say({ en: '.', zh: '。' })}'
  : '${SIGN_IN_FIRST}'
if (user) await show()`

/**
 * The script is put together on each request, so the page gets the user that `state` holds at that
 * moment. `withUser` comes first because SCRIPT reads `user`.
 */
export const colleagueRoutes = ({ state }: HostedMemory): Routes => ({
  'GET /colleague': () =>
    html(page(say({ en: 'A colleague', zh: '一位同事' }), BODY, { script: withUser(state) + SCRIPT })),
})
