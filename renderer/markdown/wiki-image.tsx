/*
 * Shows an image of a text in the way its address calls for. An address on another site waits
 * behind a button, one that can be loaded as it stands goes straight to `Picture`, and the rest
 * are taken as paths in the wiki, for which the core is asked for an address. The wiki, folder and
 * language come from `TextContext`.
 */
import { type ReactNode, useContext, useEffect, useState } from 'react'
import { takeAnswer } from '../app/late-answers.ts'
import { ombrel } from '../ombrel.ts'
import { Skeleton } from '../ui/skeleton.tsx'
import { HiddenTarget } from './links/link.tsx'
import { besidePage, remoteAddress } from './links/link-target.ts'
import { TextContext } from './text-context.ts'

interface ImageProps {
  src?: string
  alt?: string
}

export function WikiImage({ src = '', alt = '' }: ImageProps) {
  if (!src) return <Placeholder label={alt} />
  const remote = remoteAddress(src)
  if (remote) return <RemoteImage src={remote} alt={alt} />
  // Reached only when `remoteAddress` gave nothing. What doesn't match here either, such as
  // "img/a.png", is relative to the page.
  if (/^(?:data:|blob:|\/)/i.test(src)) return <Picture src={src} alt={alt} />
  return <RelativeImage src={src} alt={alt} />
}

/** An image in the wiki, named relative to the page that shows it. The core tells from which address it can be loaded. */
function RelativeImage({ src, alt }: Required<ImageProps>) {
  const { lang, assetBase } = useContext(TextContext)
  // The effect depends on these two strings and not on the object, so a new but equal `assetBase`
  // doesn't ask the core again.
  const { wiki, dir } = assetBase ?? {}
  const [url, setUrl] = useState<string | 'missing' | null>(null)

  useEffect(() => {
    if (wiki === undefined || dir === undefined) return
    // Otherwise the previous image would stay under the new `alt` until the answer comes.
    setUrl(null)
    const asset = ombrel.wiki.asset({ wiki, relPath: besidePage({ wiki, dir }, src) })
    return takeAnswer(asset, setUrl, () => setUrl('missing'))
  }, [src, wiki, dir])

  // Without a wiki the effect asks for nothing, and the skeleton would stay forever.
  if (wiki === undefined) return <Placeholder label={alt} />
  if (url === 'missing') return <Placeholder label={TEXTS[lang].missing(alt || TEXTS[lang].image)} />
  return url ? <Picture src={url} alt={alt} /> : <Skeleton className="my-2 h-40" />
}

const TEXTS = {
  en: {
    from: 'Image from',
    load: 'Load',
    elsewhere: 'another site',
    image: 'image',
    missing: (alt: string) => `${alt} (missing)`,
  },
  zh: {
    from: '图片来自',
    load: '点击加载',
    elsewhere: '外部网站',
    image: '图片',
    missing: (alt: string) => `${alt}（找不到了）`,
  },
}

/** An image on another site. Loading it would tell the site who reads the text, and when, so it loads only after a click. */
function RemoteImage({ src, alt }: Required<ImageProps>) {
  const { lang, assetBase } = useContext(TextContext)
  const [isAllowed, setAllowed] = useState(false)
  if (isAllowed) return <Picture src={src} alt={alt} />
  const { from, load, elsewhere } = TEXTS[lang]
  const host = URL.canParse(src) ? new URL(src).host : ''
  return (
    <>
      <button
        type="button"
        title={alt}
        onClick={() => setAllowed(true)}
        className={`${FRAME} hover:text-ink`}
      >
        {from} {host || elsewhere} · {load}
      </button>
      {host && !assetBase && <HiddenTarget url={src} words={host} />}
    </>
  )
}

const FRAME =
  'inline-block max-w-full truncate rounded-md border border-dashed border-faint/60 px-2.5 py-1 align-middle text-sm text-muted'

function Placeholder({ label }: { label: string }): ReactNode {
  const { lang } = useContext(TextContext)
  return <span className={FRAME}>📷 {label || TEXTS[lang].image}</span>
}

function Picture({ src, alt }: Required<ImageProps>) {
  return (
    <img
      src={src}
      alt={alt}
      loading="lazy"
      className="my-2 max-h-130 max-w-full rounded-lg border border-line"
    />
  )
}
