import { drawing, element } from './element.ts'

const BARS = `<g class="voices">
    <rect x="2.25" y="8.5" width="3" height="7" rx="1.5"/>
    <rect x="7" y="5.5" width="3" height="13" rx="1.5"/>
    <rect x="11.75" y="7.5" width="3" height="9" rx="1.5"/>
  </g>
  <rect x="16.5" y="2" width="4" height="20" rx="2"/>`

/** The logo. Its colours come from the style sheet. */
export function logo(): SVGElement {
  return drawing(`<svg viewBox="0 0 24 24" class="logo" aria-hidden="true">${BARS}</svg>`)
}

/** The logo for the browser's tab, in colours that can be seen on a light and on a dark tab. */
export function tabIcon(): HTMLLinkElement {
  const style = '<style>rect { fill: #8a8378 } .voices rect { fill: #d0643f }</style>'
  const drawn = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24">${style}${BARS}</svg>`
  return element('link', { rel: 'icon', href: `data:image/svg+xml,${encodeURIComponent(drawn)}` })
}
