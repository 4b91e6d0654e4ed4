import { textIn } from '../../src/shared/interface-language.ts'
import { useLanguage } from './language.ts'
import { openLightbox } from './overlays/lightbox.tsx'

/** A small version of a picture. A click shows it over the whole window. The class name sets the size. */
export function PictureButton({ url, className }: { url: string; className: string }) {
  const language = useLanguage()
  return (
    <button
      type="button"
      aria-label={textIn(language, { en: 'Show the picture', zh: '查看图片' })}
      onClick={() => openLightbox(url)}
      className="grid max-w-full min-h-8 min-w-8 cursor-zoom-in place-items-center overflow-hidden rounded-md border border-line bg-card"
    >
      <img src={url} alt="" draggable={false} className={className} />
    </button>
  )
}
