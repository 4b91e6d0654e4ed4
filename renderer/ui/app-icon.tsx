import { useState } from 'react'

/** A small tile for another application, with its logo or, without one, the first letter of its name. */
export function AppIcon({ name, logo, size = 24 }: { name: string; logo?: string; size?: number }) {
  // A picture from the web may take long, or never come.
  const [hasPicture, setHasPicture] = useState(logo !== undefined && !logo.startsWith('https:'))
  const inner = Math.round(size * 0.62)
  return (
    <span
      className="grid shrink-0 place-content-center rounded-sm border border-line bg-card font-semibold text-muted"
      style={{ width: size, height: size, fontSize: inner * 0.6, lineHeight: 1 }}
    >
      {logo && (
        <picture className={hasPicture ? 'contents' : 'hidden'}>
          <source srcSet={`${logo}#dark`} media="(prefers-color-scheme: dark)" />
          <img
            src={logo}
            alt={name}
            width={inner}
            height={inner}
            onLoad={() => setHasPicture(true)}
            onError={() => setHasPicture(false)}
          />
        </picture>
      )}
      {!hasPicture && name.charAt(0).toUpperCase()}
    </span>
  )
}
