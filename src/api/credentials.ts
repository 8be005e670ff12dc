import { makeObservable, observable, observableRef, runInAction } from 'mobx'
import type { MessageBus } from '../core/bus/message-bus'
import { MessageType } from '../core/bus/message-type'
import type { TaggedLogger } from '../core/logging/tagged-logger'
import { token } from '../core/services'
import type { HttpClient } from './http/client'

/** Keeps the sign-in across restarts. */
export interface CredentialStorage {
  readMemberId(): number | null
  readUsername(): string | null
  /** Both fail when the system doesn't give the secret back. */
  readCurrentMemberPassword(): Promise<string | null>
  /** User name and password as requests carry them; null unless all is there. */
  buildAuthToken(): Promise<string | null>
}

export const ICredentialStorage = token<CredentialStorage>('ICredentialStorage')

const nobody = {
  memberId: null as number | null,
  username: null as string | null,
  password: null as string | null,
  authToken: null as string | null,
}

/** Who is signed in, as something that can be followed. This process's requests carry their credential. */
export class CredentialService {
  private signIn = nobody
  isInitialized = false
  /** A password is stored that can't be read. */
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

  /** Reads what is stored. Never fails: without a password the member is still known, and works offline. */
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

  /** For processes that outlast a member's windows. Answers a function that ends it. */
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
