import { openLightbox } from './overlays/lightbox.tsx'

/** A picture in small, whole whatever its shape; the class says how large. Pressing it shows it over the window. */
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
