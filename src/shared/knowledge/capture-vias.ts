/** The ways on which a page comes into Knowledge, as its front matter names them. */
export const CAPTURE_VIAS = [
  'file',
  'pasted',
  'snap',
  'chat',
  'ai-chat',
  'review',
  'clipboard',
  'shared',
] as const

export type CaptureVia = (typeof CAPTURE_VIAS)[number]
