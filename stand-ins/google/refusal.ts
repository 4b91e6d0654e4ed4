/** An answer of Google that refuses a request, in the form in which the tool prints it. */
export class GoogleRefusal extends Error {
  readonly code: number
  readonly reason: string
  readonly exitCode: number

  constructor(code: number, message: string, reason: string, exitCode = 1) {
    super(message)
    this.code = code
    this.reason = reason
    this.exitCode = exitCode
  }
}
