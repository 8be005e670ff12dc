import { actionBound, makeObservable, observable } from 'mobx'

/** Pages of the settings, in the order of their tabs. */
export enum SettingsPage {
  General = 'General',
  GroupWorkouts = 'Group Workouts',
  AudioVideo = 'Audio & Video',
  Features = 'Features',
  KeyboardShortcuts = 'Keyboard Shortcuts',
  Admin = 'Admin',
}

/** State of the settings overlay: whether it's open, and its page. */
export class SettingsNavigation {
  isOpen = false
  /** The page on screen. It's remembered when the settings are closed. */
  currentPage = SettingsPage.General

  constructor() {
    makeObservable(this, {
      isOpen: observable,
      currentPage: observable,
      openSettings: actionBound,
      closeSettings: actionBound,
      changePage: actionBound,
    })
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
