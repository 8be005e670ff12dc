import { makeObservable, observable, runInAction } from 'mobx'
import { RequestStatus } from '../enums/services'

/** The base of services and stores that show the state of their latest request to the web service. */
export class RequestStatusState {
  Status = RequestStatus.None
  /** The error message that the member sees. */
  ErrorMessage = ''

  constructor() {
    makeObservable(this, { Status: observable, ErrorMessage: observable })
  }

  setStatus(status: RequestStatus) {
    runInAction(() => (this.Status = status))
  }

  setErrorMessage(text: string) {
    runInAction(() => (this.ErrorMessage = text))
  }
}
