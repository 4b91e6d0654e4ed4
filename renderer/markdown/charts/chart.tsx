// Draws a small chart that the assistant has written into its text. A block that isn't a valid chart is shown as code.

import { type PointerEvent, useContext, useState } from 'react'
import { createPortal } from 'react-dom'
import { textIn } from '../../../src/shared/interface-language.ts'
import { PlainCode } from '../code-block.tsx'
import { TextContext } from '../text-context.ts'
import { CHART_HEIGHT, CHART_WIDTH, layOut, type Mark, PLOT } from './chart-layout.ts'
import { barPath, shortNumber } from './chart-scale.ts'
import { type ChartSpec, OTHERS, parseSpec, type Series } from './chart-spec.ts'

/**
 * Has as many colours as `parseSpec` lets series through, so no colour repeats within a chart. The
 * keys of the legend and of the drawn series rely on that.
 */
const PALETTE = ['#2a78d6', '#eb6834', '#1baf7a', '#eda100', '#e87ba4', '#008300']
const OTHER_GRAY = '#8A857C'

/**
 * The tip's state lives in `Chart`, so moving the pointer over a chart doesn't parse the text
 * again.
 */
export function ChartBlock({ raw }: { raw: string }) {
  const { lang } = useContext(TextContext)
  const spec = parseSpec(raw, lang)
  return spec ? <Chart spec={spec} /> : <PlainCode text={raw} />
}

/**
 * Everything inside the SVG uses the units of `layOut`, which the `viewBox` scales to the width of
 * the column. Only the tip is outside that system.
 */
function Chart({ spec }: { spec: ChartSpec }) {
  const { lang } = useContext(TextContext)
  // In pixels of the browser window, not in units of the chart, because the tip is rendered into
  // `document.body` with a fixed position.
  const [tip, setTip] = useState<{ x: number; y: number; text: string } | null>(null)
  const { type, series, title, unit, leftOut } = spec
  const { ticks, categories, marks, barWidth, baseY } = layOut(spec)
  // Two series may have the same name, but never the same colour.
  const colors = series.map((_, nth) => seriesColor(nth, series))

  // With the unit "USD", a value of 1,500,000 reads like "May · Sales · 1.5M USD". The tip's lower
  // edge stands 10 pixels above the pointer, as its style shifts it up by its own height.
  const showTip = (event: PointerEvent, name: string, { category, value }: Mark) => {
    const text = `${category} · ${name} · ${shortNumber(value)}${unit ? ` ${unit}` : ''}`
    setTip({ x: event.clientX, y: event.clientY - 10, text })
  }

  // SVG paints in document order, so the sequence matters: grid and axis texts, then the marks of
  // all series, then the numbers, so that no later series covers a number.
  return (
    <figure className="my-4">
      {(title || unit) && (
        <figcaption className="mb-1 font-medium text-ink">
          {title} {unit && <span className="font-normal text-muted">({unit})</span>}
        </figcaption>
      )}
      {series.length > 1 && <Legend series={series} colors={colors} />}
      <svg
        viewBox={`0 0 ${CHART_WIDTH} ${CHART_HEIGHT}`}
        role="img"
        aria-label={title || textIn(lang, { en: 'chart', zh: '图表' })}
        fontSize={11}
        // The number over the highest point may stand a little above the box.
        className="block w-full overflow-visible"
      >
        {ticks.map(({ y, text }) => (
          <g key={y}>
            <path d={`M${PLOT.left},${y}H${PLOT.right}`} className="stroke-line" />
            <text x={PLOT.left - 6} y={y} dy="0.35em" textAnchor="end" className="fill-muted">
              {text}
            </text>
          </g>
        ))}
        {categories.map(({ x, text }) => (
          <text key={x} x={x} y={PLOT.bottom + 16} textAnchor="middle" className="fill-muted">
            {text}
          </text>
        ))}
        {marks.map((ofSeries, nth) => (
          <g key={colors[nth]} fill={colors[nth]} stroke={colors[nth]}>
            {type === 'line' && (
              <polyline points={ofSeries.map(({ x, y }) => `${x},${y}`).join(' ')} {...LINE} />
            )}
            {ofSeries.map(({ x, y }) =>
              type === 'line' ? (
                <circle key={x} cx={x} cy={y} r={4} strokeWidth={2} className="stroke-card" />
              ) : (
                <path key={x} d={barPath(x - barWidth / 2, barWidth, baseY, y)} stroke="none" />
              ),
            )}
          </g>
        ))}
        {marks.map((ofSeries, nth) =>
          ofSeries.map(
            ({ x, value, labelY }) =>
              labelY !== null && (
                <text
                  key={`${colors[nth]} ${x}`}
                  x={x}
                  y={labelY}
                  className="fill-ink stroke-surface"
                  {...LABEL}
                >
                  {shortNumber(value)}
                </text>
              ),
          ),
        )}
        {/* Invisible areas that show a tip. They are larger than the marks, and drawn last so that nothing covers them. */}
        {marks.map((ofSeries, nth) =>
          ofSeries.map((mark) => {
            // The fill is transparent rather than `none`, since by default an SVG shape without a
            // fill gets no pointer events inside it.
            const target = {
              fill: 'transparent',
              // Reacts to each move, not just to entering, so the tip follows the pointer. `marks`
              // and `series` have the same order, but gaps are left out of the marks, so category
              // and value come from the mark itself and not from its position.
              onPointerMove: (event: PointerEvent) => showTip(event, series[nth]!.name, mark),
              onPointerLeave: () => setTip(null),
            }
            // A point of radius 4 gets a circle of radius 10. A bar gets a strip over the full
            // height of the plot, so even a bar of almost no height can be hit; a width of 24
            // makes a strip of 28.
            return type === 'line' ? (
              <circle key={`${colors[nth]} ${mark.x}`} cx={mark.x} cy={mark.y} r={10} {...target} />
            ) : (
              <rect
                key={`${colors[nth]} ${mark.x}`}
                x={mark.x - barWidth / 2 - 2}
                y={PLOT.top}
                width={barWidth + 4}
                height={PLOT.bottom - PLOT.top}
                {...target}
              />
            )
          }),
        )}
      </svg>
      {leftOut > 0 && (
        <p className="text-sm text-faint">
          {textIn(lang, { en: `+${leftOut} more not shown`, zh: `还有 ${leftOut} 项未显示` })}
        </p>
      )}
      {tip &&
        createPortal(
          <div
            className="pointer-events-none fixed z-menu -translate-x-1/2 -translate-y-full rounded-md bg-ink px-2 py-1 text-sm whitespace-nowrap text-surface shadow-float"
            style={{ left: tip.x, top: tip.y }}
          >
            {tip.text}
          </div>,
          document.body,
        )}
    </figure>
  )
}

/**
 * `as const` keeps 'round' a literal type; as a plain string it wouldn't fit the SVG attributes.
 */
const LINE = { fill: 'none', strokeWidth: 2, strokeLinejoin: 'round', strokeLinecap: 'round' } as const

// The stroke keeps a number legible where a line runs through it.
const LABEL = { textAnchor: 'middle', strokeWidth: 3, strokeLinejoin: 'round', paintOrder: 'stroke' } as const

/**
 * `colors` must be in the order of `series`. The colours serve as keys because names can repeat.
 */
function Legend({ series, colors }: { series: Series[]; colors: string[] }) {
  return (
    <ul className="mb-1 flex flex-wrap gap-x-4 text-sm text-muted">
      {series.map(({ name }, nth) => (
        <li key={colors[nth]} className="flex min-w-0 items-center gap-1.5">
          <span className="size-2 shrink-0" style={{ background: colors[nth] }} />
          <span className="truncate">{name}</span>
        </li>
      ))}
    </ul>
  )
}

/**
 * Gray marks the series that adds up the rest. With seven series, the first five take palette
 * colours and the sixth, named "Other", turns gray. A sixth series with a different name gets the
 * last palette colour. The name is compared with that of every language, so the result doesn't
 * depend on the current one.
 */
function seriesColor(nth: number, series: Series[]): string {
  return nth === 5 && Object.values(OTHERS).includes(series[nth]!.name)
    ? OTHER_GRAY
    : PALETTE[nth % PALETTE.length]!
}
