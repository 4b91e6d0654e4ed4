/*
 * Checks which text is taken from HTML, both from ordinary pages and from pages that carry their
 * real content as JSON in script elements. `bundle` builds the second kind around a loader whose
 * own title and "Unpacking…" must not show up in the result. Its `assets` matter where the
 * template is an empty shell and the prose has to come from the packed scripts.
 */
import { gzipSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { extractHtmlText, unpackBundledPage } from './bundled-page.ts'

test('the text of an ordinary page is what people see in the browser', () => {
  // A `>` in the style and in the class name, a `<p>` within a script string and the bare `<` in
  // `5 < 6` must not be mistaken for the edges of tags.
  const page = `<!doctype html><html><head><title>Q3 &amp; Q4</title><style>p > a {}</style></head><body>
<!-- <p>draft</p> --><script>if (a < b) document.write("<p>no</p>")</script>
<h1 class="[&>p]:mt-2">The&nbsp;plan</h1><p>One<br>two  </p>
<ul><li>first</li><li>5 < 6</li></ul><table><tr><td>a</td><td>b</td></tr></table></body></html>`
  expect(extractHtmlText(page)).toMatchObject({
    title: 'Q3 & Q4',
    text: 'The plan\nOne\ntwo\n\n- first\n- 5 < 6\na\tb',
  })
})

const manifest = (assets: object) => `<script type="__bundler/manifest">${JSON.stringify(assets)}</script>`
/**
 * A `</script>` in the template would end the surrounding element early. JSON reads `<\/` as `</`,
 * so the template comes back unchanged.
 */
const bundle = (inner: string, assets = {}) =>
  `<title>Bundled page</title><p>Unpacking…</p>${manifest(assets)}
  <script type="__bundler/template">${JSON.stringify(inner).replaceAll('</', '<\\/')}</script>`

test('links and headings are separated, and named characters are decoded', () => {
  const menu = '<nav><a href="/">Home</a><a href="/b">Prices</a></nav>'
  expect(
    extractHtmlText(`${menu}<span>New</span><h1>Caf&eacute; &ndash; d&#233;j&agrave;</h1>5&nbsp;&euro;`).text,
  ).toBe('Home Prices\nNew\nCafé – déjà\n5 €')
})

test('lines end where they end in the browser, not where the source has line breaks', () => {
  // Cells without a closing tag end where the next one begins, and the empty cell keeps its place:
  // hence two tabs between `Bo` and `5`.
  const page = `<p>We open the
    office   in <b>May</b>
    <i>or</i> June.</p>\n<p>Bring:</p>
<pre>a  b\n  c</pre>
<table>
  <tr><td>Ann<td>40
  <tr><td>
    Bo</td> <td></td> <td>5</td></tr>
</table>`
  expect(extractHtmlText(page).text).toBe(
    'We open the office in May or June.\n\nBring:\n\na  b\n  c\n\nAnn\t40\nBo\t\t5',
  )
})

test('the text of a page that unpacks itself is its real content, not that of its loader', () => {
  const prose = 'We open the office in May. '.repeat(20)
  expect(extractHtmlText(bundle(`<title>Launch</title><p>${prose}</p><script>1</script>`))).toMatchObject({
    title: 'Launch',
    text: prose.trim(),
  })
  // A lone `{` is not valid JSON, so the text comes from the page around it.
  expect(
    extractHtmlText('<title>Unpacking</title><script type="__bundler/template">{</script><p>Hi</p>'),
  ).toMatchObject({
    title: '',
    text: 'Hi',
  })
})

test('the text of a page that is drawn by scripts is the prose in these scripts', () => {
  const source = `/* the header of the page */ import image from "image/*"
    const size = 'clamp(1rem, 2vw, 3rem)' // a comment about nothing at all
    export const Hero = () => <section className="flex items-center px-4 md:px-8">
      <h1>Don't wait</h1><p>Ready for {name}</p>
      <img alt="The team in front of the new office" src="https://a.b/long/path.png" />
      {"我们五月开业，欢迎大家来参观"}</section>`
  const packed = (text: string | Buffer) => ({
    mime: 'text/jsx',
    compressed: true,
    data: gzipSync(text).toString('base64'),
  })
  const assets = {
    hero: packed(source),
    library: packed('/* @license MIT */ const words = "These words belong to a library"'),
    bomb: packed(Buffer.alloc(600 * 1024, 'a')),
    damaged: { mime: 'text/jsx', compressed: true, data: 'AAAA' },
    font: { mime: 'font/woff2', data: 'AAAA' },
    readme: { mime: 'text/markdown', data: Buffer.from('# Read me').toString('base64') },
  }
  const page = bundle('<div id="root"></div>', assets)
  // Only `hero` and `readme` remain. The 600 KB of `bomb` are tiny while compressed, so their size
  // shows only on unpacking.
  expect(unpackBundledPage(page)?.assets).toHaveLength(2)
  expect(extractHtmlText(page).text).toBe(
    "Don't wait\nReady for\nThe team in front of the new office\n我们五月开业，欢迎大家来参观\n\n# Read me",
  )
})
