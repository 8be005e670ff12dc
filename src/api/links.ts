import { required } from '../core/config'
import type { FileSystem } from '../core/files/file-system'
import { describeErrorMessage } from '../core/logging/errors'
import type { SystemInfoProvider } from '../core/system-info'
import { WebSlot, webSlotOfApiUrl, webSlotOfWebUrl, webSlotUrl } from './hosts'

/**
 * The file that stores which installation of the web application an administrator has chosen. When it's missing, the one that belongs to
 * the API is used.
 */
const webEndpointFile = 'web-endpoint.txt'
const apiEndpointFile = 'endpoint.txt'

type Saving = { saved: true; note?: string } | { saved: false; reason: string }

/** Provides the addresses of the web application and of all other pages that this application opens. */
export class DesktopLinkProvider {
  webSlot: WebSlot = WebSlot.Prod
  /** The port of the web application when it runs on a developer's own computer. */
  webSlotPort?: string

  constructor(
    private readonly files: FileSystem,
    private readonly systemInfo: Pick<SystemInfoProvider, 'isWindows'>,
  ) {}

  /** The address of the web application, without "/" at its end. */
  get webUrl(): string {
    return webSlotUrl(this.webSlot, this.webSlotPort)
  }

  /** Reads which installation of the web application an administrator has chosen. Until then, all addresses are those for members. */
  async load(): Promise<void> {
    const read = (name: string) =>
      this.files.read(name).then(
        (text) => text.trim(),
        () => undefined,
      )
    const web = await read(webEndpointFile)
    this.webSlot = web === undefined ? webSlotOfApiUrl(await read(apiEndpointFile)) : webSlotOfWebUrl(web)
    this.webSlotPort = (web && URL.canParse(web) && new URL(web).port) || undefined
  }

  /**
   * Changes the installation of the web application at once, and saves the choice for the next start. The result tells whether saving
   * worked.
   */
  async setWebSlot(slot: WebSlot = WebSlot.Prod, port?: string): Promise<Saving> {
    this.webSlot = slot
    this.webSlotPort = port
    try {
      if (slot !== WebSlot.Prod) {
        await this.files.write(webEndpointFile, this.webUrl)
        return { saved: true }
      }
      const isGone = !(await this.files.exists(webEndpointFile)) || (await this.files.delete(webEndpointFile))
      await this.load()
      if (!isGone) return { saved: false, reason: `${webEndpointFile} could not be removed — the override returns on the next launch` }
      if (this.webSlot === WebSlot.Prod) return { saved: true }
      return { saved: true, note: `no web-endpoint override remains; the web endpoint follows the API endpoint (${this.webUrl})` }
    } catch (error) {
      console.error(`Error saving WebSlot to ${webEndpointFile}:`, error)
      await this.load()
      return { saved: false, reason: `${webEndpointFile} could not be updated: ${describeErrorMessage(error)}` }
    }
  }

  /** Returns the address that signs the member in to the web application and then shows the page at `path`. */
  authRedirectUrl = (path: string) => `${this.webUrl}/auth/basic-or-redirect?path=${encodeURIComponent(path)}`

  // Pages of the public web site
  signupUrl = () => this.#web('/signup', 'Sign Up')
  forgotUsernameUrl = () => this.#web('/forgot-username', 'Forgot Username')
  resetPasswordUrl = () => this.#web('/reset-password', 'Reset Password')
  blogUrl = () => this.#web('/blog/', 'Blog')
  articleUrl = (path: string, title: string) => this.#web(`/blog/${path}`, title)
  podcastUrl = () => this.#web('/podcast', 'Podcast')
  disclaimerUrl = () => this.#web('/disclaimer', 'Disclaimer')
  privacyPolicyUrl = () => this.#web('/privacy-policy', 'Privacy Policy')
  refundPolicyUrl = () => this.#web('/refund-policy', 'Refund Policy')
  termsAndConditionsUrl = () => this.#web('/terms-and-conditions', 'Terms and Conditions')

  // Pages for the signed-in member
  rideSyncUrl = () => this.#campaign(`${this.webUrl}/profile/sync`, 'Activity Sync')
  downloadUrl = (workoutRecordId: string) => this.#campaign(`${this.webUrl}/downloadfit`, 'Download Ride', { guid: workoutRecordId })
  workoutRecordUrl = (workoutRecordId: string) => this.#campaign(`${this.webUrl}/app/share`, 'Ride Analysis', { id: workoutRecordId })
  /** Returns the address of the page on which invited riders answer whether they take part in a group workout. */
  rsvpUrl = (roomCode: string) => `${this.webUrl}/app/rsvp/${encodeURIComponent(roomCode)}`
  careerUrl = (username: string) => this.#web(`/app/career/${encodeURIComponent(username)}`, 'Career')
  workoutUrl = (workoutId: number) => this.#web(`/app/workouts/${workoutId}`, 'Workout')
  planBuilderEventStepClientLinkUrl = (memberId: number, username: string, customPlanId: string) =>
    this.#web(`/app/plans/${encodeURIComponent(username)}/plan-builder/events`, 'Plan Builder', { memberId, customPlanId })

  // Pages of the help site
  supportUrl = () => this.#help('/help', 'Support')
  requestUrl = () => this.#help('/help/request', 'Submit a Request')
  aiFtpUrl = () => this.#help('/help/ai-ftp-estimate', 'AI FTP Estimate')
  aiUrl = () => this.#help('/help/glimmerfenn-ai', 'GlimmerFenn AI')
  redDayAlertLearnMore = () => this.#help('/help/red-days', 'Red Days')
  addEventToPlanSupportUrl = () => this.#help('/help/add-event-to-plan', 'Add Event to Plan')
  groupWorkoutSupportUrl = () => this.#help('/help/group-workouts', 'Group Workouts')
  groupConnectionArticle = () => this.#help('/help/group-workout-connection', 'Group Workout Connection')

  // Other sites
  forumUrl = () => this.#campaign(`${required('communityAddress')}/forum/`, 'Forum')
  trainingPeaksUrl = () => required('trainingPeaksAddress')

  #web(path: string, utm_content: string, query = {}) {
    return this.#tracked(this.webUrl + path, { ...query, utm_content })
  }

  #help(path: string, utm_content: string) {
    return this.#tracked(required('helpDeskAddress') + path, { utm_content })
  }

  #campaign(address: string, utm_campaign: string, query = {}) {
    return this.#tracked(address, { ...query, utm_campaign })
  }

  /** Adds parameters to an address by which the opened site recognises visitors from this application. */
  #tracked(address: string, query: Record<string, string | number>) {
    const source = { utm_source: 'GlimmerFenn Desktop', utm_medium: this.systemInfo.isWindows ? 'Windows' : 'Mac' }
    const url = new URL(address)
    for (const [name, value] of Object.entries({ ...query, ...source })) url.searchParams.set(name, String(value))
    return url.href
  }
}
