import { stripMoments } from '../../../../src/shared/meetings/summary-anchors.ts'
import { splitKeyFigures } from '../../../markdown/key-figures.ts'
import { notedText } from '../../../markdown/noted-text.tsx'

/** Shows an action item or a key takeaway, with its key figures in bold. */
export function SummaryLine({ text }: { text: string }) {
  return splitKeyFigures(stripMoments(text)).map((piece, position) =>
    piece.figure ? (
      // biome-ignore lint/suspicious/noArrayIndexKey: the pieces have no key but their position
      <strong key={position} className="font-semibold">
        {piece.text}
      </strong>
    ) : (
      notedText(piece.text)
    ),
  )
}
