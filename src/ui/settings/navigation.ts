import { actionBound, makeObservable, observable } from 'mobx'

/** In the order of their tabs. */
export enum SettingsPage {
  General = 'General',
  GroupWorkouts = 'Group Workouts',
  AudioVideo = 'Audio & Video',
  Features = 'Features',
  KeyboardShortcuts = 'Keyboard Shortcuts',
  Admin = 'Admin',
}

/** Whether the settings lie over the window, and with which page. */
export class SettingsNavigation {
  isOpen = false
  /** Stays when the settings are closed. */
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
