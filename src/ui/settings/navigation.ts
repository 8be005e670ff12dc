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

/** Whether the settings are open, and on which page. */
export class SettingsNavigation {
  isOpen = false
  /** The open page of the settings. It's remembered until they are opened again. */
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
