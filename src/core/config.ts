import { version } from '../../package.json'

const environment = import.meta.env

const isRelease = environment.MODE === 'release'

/** Where a development build looks for the web service that `npm start` runs beside it. */
const webService = `http://127.0.0.1:${environment.VITE_WEB_SERVICE_PORT ?? 7075}`

/**
 * What a build is told about itself and the services that it uses. The values here are those of a development build.
 * A release takes none of them: each comes from the environment or the file `.env.release`, under its name in capitals
 * after "VITE_": `VITE_API_ADDRESS`. The same way works for a development build, with the file `.env.local`.
 * Everyone who has the program can read them, so what must stay secret from members doesn't belong here.
 */
const development = {
  /** What windows and messages call the application: "GlimmerFenn (Beta)" in a beta build. */
  productName: 'GlimmerFenn',
  /** "Production", "Beta", or another for builds of our own. Each channel has a data directory of its own. */
  channel: 'Development',
  /** Four numbers with dots between them. */
  version: `${version}.0`,
  gitCommitHash: 'development',

  /** The web service's API. Ends with "/". */
  apiAddress: `${webService}/`,
  /** The web application, whose pages the windows host. No "/" at its end. */
  webAddress: webService,

  /** Where riders meet who ride together. No "/" at its end. Without it, it's "rooms" below the API's address. */
  roomServiceAddress: '',
  /** By which the room service tells this application's rooms from those of others. */
  roomServiceAppId: 'b1a4dc8e-6c4e-4b0e-9a1f-2d5c1e7f3a60',
  /** What introduces these riders to each other, for sound and pictures. Without it, it's "media" below the API's address. */
  mediaServiceAddress: '',

  /**
   * Where new versions of the service are tried, for administrators. "{}" stands for an instance's two digits; without an
   * address the members' service takes its place.
   */
  testApiAddress: '',
  testWebAddress: '',
  devApiAddress: 'https://api-dev{}.glimmerfenn.example/',
  devWebAddress: 'https://web-dev{}.glimmerfenn.example',
  betaApiAddress: 'https://api-beta{}.glimmerfenn.example/',
  betaWebAddress: 'https://web-beta{}.glimmerfenn.example',

  /** Sites that open in the member's browser. No "/" at their end. */
  helpDeskAddress: 'https://support.glimmerfenn.example',
  /** Articles on what a computer needs to reach such devices. */
  bluetoothHelpUrl: 'https://support.glimmerfenn.example/help/articles/bluetooth',
  antDeviceHelpUrl: 'https://support.glimmerfenn.example/help/articles/ant-plus',
  communityAddress: 'https://community.glimmerfenn.example',
  trainingPeaksAddress: 'https://training-metrics.example',
  /** The maker's podcast, as members know it. Without a name it isn't offered. */
  podcastName: 'The GlimmerFenn Podcast',
  /** Shows the building blocks of all screens, for administrators. In development it's where `npm run gallery` answers. */
  designSystemAddress: 'http://localhost:5173/',
  /** In which the first version came out. */
  firstReleaseYear: '2026',

  /** Whose windows the web application may open to take a payment, with blanks between them: "pay.example gateway.example". */
  paymentDomains: '',

  /** The folder of the installers. No "/" at its end. */
  installerLocation: `${webService}/installers`,

  /**
   * 40 letters and digits from which the key of stored workouts is made, and that of passwords which old releases stored.
   * Another one makes all workouts unreadable that are on members' computers, so it never changes.
   */
  passPhrase: environment.VITE_DEVELOPMENT_PASS_PHRASE ?? '',

  /** What the web service calls these roles. Without a text it's the role's own name. */
  inAppDevicesRole: '',
  inAppDevicesV2Role: '',
  nativeSessionDevicesRole: '',
  modernUiOnlyRole: '',

  /** Where crash reports go. Only releases send them. */
  crashReportAddress: `${webService}/crash-reports`,
  raygunApiKey: '',
  googleMapsStaticKey: '',
  /**
   * The maps under routes: "name|address of a tile|who has to be named", with ";" between several. The first one shows at first.
   * Without any, routes lie on a plain ground.
   */
  mapTypes: `Terrain|${webService}/app/map/{z}/{x}/{y}.svg|`,
  /** Where uses of screens and buttons are counted. Without it none are. No "/" at its end. */
  analyticsAddress: '',
  googleAnlyticsMeasurementId: '',
  googleAnlyticsWindowsApiKey: '',
  googleAnlyticsMacApiKey: '',

  /** The folder where new versions are announced. No "/" at its end. */
  updateAddress: `${webService}/updates`,
  /**
   * An Ed25519 key: the Base64 of its DER form. An update that its private half didn't sign is never unpacked. `npm run package`
   * knows it from that half.
   */
  updatePublicKey: '',

  /** Eight bytes in hexadecimal digits, which the ANT+ alliance gives to its members. Only simulated sticks take the zeros. */
  antPlusNetworkKey: '0000000000000000',
}

type Settings = { readonly [Name in keyof typeof development]: string }

export interface Config extends Settings {
  /** True in what members get: `npm run package`. */
  readonly isRelease: boolean
}

const variable = (name: string) => `VITE_${name.replace(/[A-Z]/g, '_$&').toUpperCase()}`

const settings = Object.entries(development).map(([name, value]) => [name, environment[variable(name)] ?? (isRelease ? '' : value)])

export const config: Config = { ...(Object.fromEntries(settings) as Settings), isRelease }

/** What isn't offered, or has something else in its place, while it isn't set. */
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

/** What keeps this build from being given to members, by the names of the variables. */
export const missingSettings = () =>
  settings.filter(([name, value]) => !value && !optional.includes(name!)).map(([name]) => variable(name!))

/** A setting that its feature can't do without. */
export function required(name: keyof Settings, from: Partial<Settings> = config): string {
  const value = from[name]
  if (value) return value
  throw new Error(`This build has no "${name}". Set ${variable(name)} when you build it; src/core/config.ts says what it is.`)
}
