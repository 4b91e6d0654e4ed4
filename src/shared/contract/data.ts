// Reports of errors, which are sent only if the user wants that.

export interface DataRequests {
  'data:getErrorReports': () => boolean
  'data:setErrorReports': (on: boolean) => void
}
