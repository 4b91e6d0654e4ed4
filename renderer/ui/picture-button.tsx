import { openLightbox } from './overlays/lightbox.tsx'

/** A small version of a picture. A click shows it over the whole window. The class name sets the size. */
export function PictureButton({ url, className }: { url: string; className: string }) {
  return (
    <button
      type="button"
      aria-label="Show the picture"
      onClick={() => openLightbox(url)}
      className="grid max-w-full min-h-8 min-w-8 cursor-zoom-in place-items-center overflow-hidden rounded-md border border-line bg-card"
    >
      <img src={url} alt="" draggable={false} className={className} />
    </button>
  )
}
