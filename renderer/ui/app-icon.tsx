import { useState } from 'react'

/** A small tile for another application, with its logo or, without one, the first letter of its name. */
export function AppIcon({ name, logo, size = 24 }: { name: string; logo?: string; size?: number }) {
  const [failed, setFailed] = useState(false)
  const inner = Math.round(size * 0.62)
  return (
    <span
      className="grid shrink-0 place-items-center rounded-sm border border-line bg-card font-semibold text-muted"
      style={{ width: size, height: size, fontSize: inner * 0.6, lineHeight: 1 }}
    >
      {logo && !failed ? (
        <picture className="contents">
          <source srcSet={`${logo}#dark`} media="(prefers-color-scheme: dark)" />
          <img src={logo} alt={name} width={inner} height={inner} onError={() => setFailed(true)} />
        </picture>
      ) : (
        name.charAt(0).toUpperCase()
      )}
    </span>
  )
}
