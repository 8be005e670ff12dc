/** How the main window shows a ride. */
export enum WindowDisplayMode {
  Normal = 0,
  /** A strip at the lower edge of the screen. */
  Minimal = 1,
}
