import { actionBound, computed, makeObservable, observable } from 'mobx'
import type { MemberService } from '../../members/member-service'

/** In the order of their tabs. */
export enum SettingsPage {
  General = 'General',
}

/** Whether the settings lie over the window, and with which page. */
export class SettingsNavigation {
  isOpen = false
  /** Stays when the settings are closed. */
  currentPage = SettingsPage.General

  constructor(private readonly members: Pick<MemberService, 'current'>) {
    makeObservable(this, {
      ...{ isOpen: observable, currentPage: observable, pages: computed },
      ...{ openSettings: actionBound, closeSettings: actionBound, changePage: actionBound },
    })
  }

  /** Those that the member may see. */
  get pages(): readonly SettingsPage[] {
    return Object.values(SettingsPage).filter((page) => this.canView(page))
  }

  canView(_page: SettingsPage): boolean {
    return this.members.current !== null
  }

  openSettings(page = SettingsPage.General) {
    this.isOpen = true
    this.currentPage = page
  }

  closeSettings() {
    this.isOpen = false
  }

  changePage(page: SettingsPage) {
    this.currentPage = page
  }
}
