import { makeObservable, observable, runInAction } from 'mobx'
import { RequestStatus } from '../enums/services'

/** The base of services and stores that show how their latest request to the web service is doing. */
export class RequestStatusState {
  Status = RequestStatus.None
  /** For the member to read. */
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
