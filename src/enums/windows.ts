/** How the main window shows a ride. */
export enum WindowDisplayMode {
  Normal = 0,
  /** A strip at the lower edge of the screen shows the ride, in place of a whole window. */
  Minimal = 1,
}
