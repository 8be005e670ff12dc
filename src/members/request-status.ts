import { makeObservable, observable, runInAction } from 'mobx'
import { RequestStatus } from '../enums/services'

/** The base of classes from which screens learn the state of the latest request to the web service. */
export class RequestStatusState {
  Status = RequestStatus.None
  /** The error message of the latest request, in words for the member. */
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
