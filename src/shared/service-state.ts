// What is said while the local service does not answer, in the same words wherever it matters.

export const SERVICE_OFFLINE =
  "Ombrel's background service is offline — meeting notes are paused until it's back."
