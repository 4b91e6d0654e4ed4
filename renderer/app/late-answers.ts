// Answers of the core can come late: after something newer, or after whoever asked has gone. They change nothing then.

/**
 * For what the user changes here while answers are under way. Call the result as each request begins: it returns a function that
 * tells whether this request is still the newest. A change calls it too, so that no older answer takes the change back.
 */
export function newestOnly(): () => () => boolean {
  let newest = 0
  return () => {
    newest += 1
    const own = newest
    return () => own === newest
  }
}

/**
 * For what is only read, and for changes that stay although the next one fails. Call the result as each request begins: it returns
 * a function to call once the answer is there, which tells whether no later request was answered before.
 */
export function inOrder(): () => () => boolean {
  let asked = 0
  let last = 0
  return () => {
    asked += 1
    const own = asked
    return () => {
      if (own < last) return false
      last = own
      return true
    }
  }
}

/** Takes the answer, or calls `fail`, unless the returned function was called before. */
export function takeAnswer<Answer>(
  request: Promise<Answer>,
  take: (answer: Answer) => void,
  fail = () => {},
): () => void {
  let isWanted = true
  request.then(
    (answer) => isWanted && take(answer),
    () => isWanted && fail(),
  )
  return () => {
    isWanted = false
  }
}

/** Asks once the time has passed, as when somebody has stopped typing. The returned function calls it off, answer included. */
export function askLater<Answer>(
  waitMs: number,
  ask: () => Promise<Answer>,
  take: (answer: Answer) => void,
): () => void {
  let drop = () => {}
  const timer = setTimeout(() => {
    drop = takeAnswer(ask(), take)
  }, waitMs)
  return () => {
    clearTimeout(timer)
    drop()
  }
}

/**
 * Shows a state of the core: as it is now, and whenever the core pushes another one. What was pushed is newer than the answer
 * that comes after it. Returns the function that ends it.
 */
export function followState<State>(
  ask: () => Promise<State>,
  onPush: (listener: (state: State) => void) => () => void,
  show: (state: State) => void,
): () => void {
  let isLate = false
  const stopListening = onPush((state) => {
    isLate = true
    show(state)
  })
  ask().then(
    (state) => isLate || show(state),
    () => {},
  )
  return () => {
    isLate = true
    stopListening()
  }
}
