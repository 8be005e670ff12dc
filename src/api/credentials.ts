import { makeObservable, observable, observableRef, runInAction } from 'mobx'
import type { MessageBus } from '../core/bus/message-bus'
import { MessageType } from '../core/bus/message-type'
import type { TaggedLogger } from '../core/logging/tagged-logger'
import { token } from '../core/services'
import type { HttpClient } from './http/client'

/** Stores the sign-in across restarts. */
export interface CredentialStorage {
  readMemberId(): number | null
  readUsername(): string | null
  /** Returns the member's password. This method and `buildAuthToken` fail when the operating system doesn't release it. */
  readCurrentMemberPassword(): Promise<string | null>
  /** Returns the user name and password, encoded for HTTP requests; null when one of them is missing. */
  buildAuthToken(): Promise<string | null>
}

export const ICredentialStorage = token<CredentialStorage>('ICredentialStorage')

const nobody = {
  memberId: null as number | null,
  username: null as string | null,
  password: null as string | null,
  authToken: null as string | null,
}

/** The signed-in member's user name and password; observable. They are added to all requests of this process to the web service. */
export class CredentialService {
  private signIn = nobody
  isInitialized = false
  /** True when the stored password can't be read. */
  credentialLoadFailed = false
  #changes = 0

  constructor(
    private readonly http: Pick<HttpClient, 'setAuthToken'>,
    private readonly storage: CredentialStorage,
    private readonly log: TaggedLogger,
  ) {
    makeObservable<this, 'signIn'>(this, {
      signIn: observableRef,
      isInitialized: observable,
      credentialLoadFailed: observable,
    })
  }

  get memberId() {
    return this.signIn.memberId
  }
  get username() {
    return this.signIn.username
  }
  get password() {
    return this.signIn.password
  }
  get authToken() {
    return this.signIn.authToken
  }
  get isAuthorized() {
    return this.authToken !== null
  }

  /** Reads the member's stored user name and password. Never throws: without a password the member is still known and can work offline. */
  async init(): Promise<void> {
    const change = ++this.#changes
    const { storage } = this
    const signIn = { ...nobody, memberId: storage.readMemberId(), username: storage.readUsername() }
    let hasFailed = false
    try {
      signIn.password = await storage.readCurrentMemberPassword()
      signIn.authToken = await storage.buildAuthToken()
    } catch (error) {
      hasFailed = true
      this.log.log('The stored password could not be read', error)
    }
    if (change === this.#changes) this.#take(signIn, hasFailed)
  }

  /**
   * Updates the credentials with every sign-in and sign-out, for processes that outlive the member's windows. Returns a function that ends
   * these updates.
   */
  followSignIns(messageBus: MessageBus): () => void {
    const ends = [
      messageBus.subscribe(MessageType.DidLogin, () => void this.init()),
      messageBus.subscribe(MessageType.RequestLogout, () => {
        this.#changes++
        this.#take(nobody, false)
      }),
    ]
    return () => ends.forEach((end) => end())
  }

  #take(signIn: typeof nobody, hasFailed: boolean) {
    this.http.setAuthToken(signIn.authToken)
    runInAction(() => {
      this.signIn = signIn
      this.credentialLoadFailed = hasFailed
      this.isInitialized = true
    })
  }
}

export const ICredentialService = token<CredentialService>('ICredentialService')
