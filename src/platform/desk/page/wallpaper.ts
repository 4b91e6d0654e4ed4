/*
 * Supplies the desk's background as a single SVG element, whose shapes carry class names for the
 * colours.
 */
import { drawing } from './element.ts'

/** A picture of hills in the evening or at night. The colours come from the style sheet. */
export function wallpaper(): SVGElement {
  // Later shapes cover earlier ones, so the order runs from the sky to the nearest hill. "slice"
  // fills the whole area and "xMidYMax" holds the lower edge, so a wide, low desk loses part of
  // the sky, not the hills' feet.
  return drawing(`<svg class="wallpaper" viewBox="0 0 1440 900" preserveAspectRatio="xMidYMax slice" aria-hidden="true">
    <defs>
      <linearGradient id="sky" x2="0" y2="1"><stop class="sky-high"/><stop offset="0.75" class="sky-low"/></linearGradient>
      <radialGradient id="glow"><stop class="glow"/><stop offset="1" class="glow" stop-opacity="0"/></radialGradient>
    </defs>
    <rect width="1440" height="900" fill="url(#sky)"/>
    <circle cx="1010" cy="470" r="420" fill="url(#glow)"/>
    <circle cx="1010" cy="470" r="64" class="sun"/>
    <path class="hill-1" d="M0 560C170 500 300 500 470 552S800 640 1000 566s300-84 440-40v374H0z"/>
    <path class="hill-2" d="M0 650c210-70 380-20 560 22s330 34 520-34 260-46 360-18v280H0z"/>
    <path class="hill-3" d="M0 742c150 40 330 36 520-14s360-66 560-14 260 46 360 18v168H0z"/>
    <path class="hill-4" d="M0 800c240-54 430-10 640 26s470 30 800-46v120H0z"/>
  </svg>`)
}
