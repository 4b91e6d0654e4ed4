/** The ways in which a page can get into Knowledge, as the front matter of pages names them. */
export const CAPTURE_VIAS = [
  'file',
  'pasted',
  'phone',
  'snap',
  'chat',
  'ai-chat',
  'review',
  'clipboard',
  'shared',
] as const

export type CaptureVia = (typeof CAPTURE_VIAS)[number]
