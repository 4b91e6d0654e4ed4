// Makes the components of all icons when the pages are built, in place of the much larger function of `lucide-react`.

import { createElement, type SVGAttributes, type SVGProps } from 'react'

interface IconData {
  node: [tag: string, attributes: SVGAttributes<SVGElement>][]
}

interface IconProps extends SVGProps<SVGSVGElement> {
  size?: number | string
}

export default function createIcon({ node }: IconData) {
  return ({ size = 24, ...attributes }: IconProps) =>
    createElement(
      'svg',
      {
        width: size,
        height: size,
        viewBox: '0 0 24 24',
        fill: 'none',
        stroke: 'currentColor',
        strokeWidth: 2,
        strokeLinecap: 'round',
        strokeLinejoin: 'round',
        'aria-hidden': true,
        ...attributes,
      },
      node.map(([tag, shape]) => createElement(tag, shape)),
    )
}
