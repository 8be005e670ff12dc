import { observable, runInAction } from 'mobx'
import { expect, onTestFinished, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { fill, newContainer } from '../../core/services'
import { TranslationService } from '../../members/locale/language-services'
import { MemberService } from '../../members/member-service'
import { MemberSettingService } from '../../members/member-settings'
import { PlannedActivityService } from '../../planning/planned-activities'
import { SyncServiceProxy } from '../../sync/service/sync-service-proxy'
import { renderScene } from '../kit/gallery/render-scene'
import avatar from '../kit/pictures/avatar.svg'
import { routeHistory } from '../kit/window-frame/route-history'
import { standIn } from '../settings/devices/test-devices'
import { AppLinkLoader } from './hosted-page/app-link-loader'
import { ServicesContext } from './use-view-model'
import { WelcomeScreen } from './welcome'

test('A link is followed after the welcome, and a member who returns to the welcome screen is sent on to their pages', async () => {
  const before = routeHistory.location.pathname
  onTestFinished(() => routeHistory.replace(before))
  const stored = observable.map<string, unknown>()
  const current = { username: 'ana', lastAppContact: null, avatarUrl: 'data:image/png,gone' }
  const links = {
    deferredPath: '/workoutplayer/2101' as string | undefined,
    clearDeferredPath: () => (links.deferredPath = undefined),
  }
  const load = async () => {}
  const services = fill(newContainer(), [
    standIn(MemberService, {
      current,
      updateAndSyncInBackground: async (changes: object) => void Object.assign(current, changes),
    } as object),
    standIn(MemberSettingService, {
      loaded: true,
      load,
      value: (key: string) => stored.get(key),
      addOrUpdate: async (key: string, value: unknown) => runInAction(() => void stored.set(key, value)),
    } as object),
    standIn(PlannedActivityService, { load, entityList: [] } as object),
    standIn(SyncServiceProxy, { isPrimeSyncComplete: true }),
    standIn(TranslationService, { hasInstructionsForCurrentLanguage: true }),
    standIn(AppLinkLoader, links as object),
  ])
  const visit = () => {
    routeHistory.replace('/welcome')
    return renderScene(() => (
      <ServicesContext value={services}>
        <WelcomeScreen />
      </ServicesContext>
    ))
  }
  const first = await visit()
  await expect.element(first.getByText('Welcome ana')).toBeVisible()
  // This member's avatar can't be loaded.
  await expect.poll(() => first.container.querySelector('img')?.src).toContain(avatar)
  await userEvent.click(first.getByRole('button', { name: 'Get Started' }))
  await expect.poll(() => routeHistory.location.pathname).toBe('/workoutplayer/2101')
  await first.unmount()
  await visit()
  await expect.poll(() => routeHistory.location.pathname).toBe('/webview/career')
})
