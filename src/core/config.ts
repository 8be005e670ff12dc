import { version } from '../../package.json'

const environment = import.meta.env

const isRelease = environment.MODE === 'release'

/** The address of the web service that `npm start` runs beside a development build. */
const webService = `http://127.0.0.1:${environment.VITE_WEB_SERVICE_PORT ?? 7075}`

/**
 * The settings of a build: its own name and version, and the addresses of the services that it uses. The values here are for development
 * builds.
 * A release takes none of them: each comes from the environment or the file `.env.release`, under its name in capitals after "VITE_":
 * `VITE_API_ADDRESS`. The same way works for a development build, with the file `.env.local`.
 * Everyone who has the program can read the settings, so never put anything here that members mustn't know.
 */
const development = {
  /** The name that windows and messages show: "GlimmerFenn (Beta)" in a beta build. */
  productName: 'GlimmerFenn',
  /** The release channel: "Production", "Beta", or another name for internal builds. Each channel has a data directory of its own. */
  channel: 'Development',
  /** The version of this build: four numbers separated by dots. */
  version: `${version}.0`,
  gitCommitHash: 'development',

  /** The address of the web service's API, with "/" at its end. */
  apiAddress: `${webService}/`,
  /** The address of the web application, whose pages the windows show. No "/" at its end. */
  webAddress: webService,

  /**
   * The address of the service that connects riders of a group ride. No "/" at its end. When empty, it's "rooms" below the API's address.
   */
  roomServiceAddress: '',
  /**
   * This application's id at the service that connects riders of a group ride. By it, the service keeps these rides apart from those of
   * other applications.
   */
  roomServiceAppId: 'b1a4dc8e-6c4e-4b0e-9a1f-2d5c1e7f3a60',
  /** The address of the service that connects the sound and video of group riders. When empty, it's "media" below the API's address. */
  mediaServiceAddress: '',

  /**
   * Addresses of test installations of the web service, for administrators. "{}" stands for the two digits of an installation's number.
   * When an address is empty, the members' installation is used.
   */
  testApiAddress: '',
  testWebAddress: '',
  devApiAddress: 'https://api-dev{}.glimmerfenn.example/',
  devWebAddress: 'https://web-dev{}.glimmerfenn.example',
  betaApiAddress: 'https://api-beta{}.glimmerfenn.example/',
  betaWebAddress: 'https://web-beta{}.glimmerfenn.example',

  /** The address of the help site, which opens in the member's browser. No "/" at its end. */
  helpDeskAddress: 'https://support.glimmerfenn.example',
  /** Help articles about what a computer needs to connect to Bluetooth and ANT+ devices. */
  bluetoothHelpUrl: 'https://support.glimmerfenn.example/help/articles/bluetooth',
  antDeviceHelpUrl: 'https://support.glimmerfenn.example/help/articles/ant-plus',
  communityAddress: 'https://community.glimmerfenn.example',
  trainingPeaksAddress: 'https://training-metrics.example',
  /** The name of the company's podcast. When empty, the podcast isn't offered. */
  podcastName: 'The GlimmerFenn Podcast',
  /** The address of a page that shows all screen components, for administrators. In development it's the page of `npm run gallery`. */
  designSystemAddress: 'http://localhost:5173/',
  /** The year of the application's first release. */
  firstReleaseYear: '2026',

  /** The domains whose windows the web application may open for payments, separated by blanks: "pay.example gateway.example". */
  paymentDomains: '',

  /** The address of the folder with the installers. No "/" at its end. */
  installerLocation: `${webService}/installers`,

  /**
   * A secret text of 40 letters and digits. The keys that encrypt stored workouts, and the passwords stored by old releases, are derived
   * from it. It must never change: members' stored workouts would become unreadable.
   */
  passPhrase: environment.VITE_DEVELOPMENT_PASS_PHRASE ?? '',

  /** The names that the web service uses for the following roles of members. When empty, the role's own name is used. */
  inAppDevicesRole: '',
  inAppDevicesV2Role: '',
  nativeSessionDevicesRole: '',
  modernUiOnlyRole: '',

  /** The address that crash reports are sent to. Only releases send them. */
  crashReportAddress: `${webService}/crash-reports`,
  raygunApiKey: '',
  googleMapsStaticKey: '',
  /**
   * The map types for routes: "name|address of a tile|credits", separated by ";". The first one is the default. When empty, routes are
   * drawn without a map.
   */
  mapTypes: `Terrain|${webService}/app/map/{z}/{x}/{y}.svg|`,
  /** The address of the service that counts how often screens and buttons are used. No "/" at its end. When empty, nothing is counted. */
  analyticsAddress: '',
  googleAnlyticsMeasurementId: '',
  googleAnlyticsWindowsApiKey: '',
  googleAnlyticsMacApiKey: '',

  /** The address of the folder where new versions are announced. No "/" at its end. */
  updateAddress: `${webService}/updates`,
  /**
   * The public Ed25519 key that verifies updates: the Base64 of its DER form. An update without a valid signature is never unpacked. `npm
   * run package` derives this key from the private one.
   */
  updatePublicKey: '',

  /**
   * The ANT+ network key: eight bytes in hexadecimal digits, which the ANT+ alliance gives to its members. Zeros work with simulated sticks
   * only.
   */
  antPlusNetworkKey: '0000000000000000',
}

type Settings = { readonly [Name in keyof typeof development]: string }

export interface Config extends Settings {
  /** True in builds for members, which `npm run package` makes. */
  readonly isRelease: boolean
}

const variable = (name: string) => `VITE_${name.replace(/[A-Z]/g, '_$&').toUpperCase()}`

const settings = Object.entries(development).map(([name, value]) => [name, environment[variable(name)] ?? (isRelease ? '' : value)])

export const config: Config = { ...(Object.fromEntries(settings) as Settings), isRelease }

/** Settings that may stay empty in builds for members. Their feature then isn't offered, or uses a default. */
const optional: readonly string[] = [
  'testApiAddress',
  'testWebAddress',
  'devApiAddress',
  'devWebAddress',
  'betaApiAddress',
  'betaWebAddress',
  'inAppDevicesRole',
  'inAppDevicesV2Role',
  'nativeSessionDevicesRole',
  'modernUiOnlyRole',
  'googleAnlyticsMeasurementId',
  'googleAnlyticsWindowsApiKey',
  'googleAnlyticsMacApiKey',
  'analyticsAddress',
  'googleMapsStaticKey',
  'mapTypes',
  'paymentDomains',
  'podcastName',
  'roomServiceAddress',
  'mediaServiceAddress',
  'designSystemAddress',
  'firstReleaseYear',
] satisfies (keyof Settings)[]

/** Returns the names of the environment variables that must still be set before this build can be given to members. */
export const missingSettings = () =>
  settings.filter(([name, value]) => !value && !optional.includes(name!)).map(([name]) => variable(name!))

/** Returns this setting of the build, or throws an error that says how to set it. */
export function required(name: keyof Settings, from: Partial<Settings> = config): string {
  const value = from[name]
  if (value) return value
  throw new Error(`This build has no "${name}". Set ${variable(name)} when you build it; src/core/config.ts says what it is.`)
}
