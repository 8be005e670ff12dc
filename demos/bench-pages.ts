// Measures how much longer a page of the web site takes to load in the application's main window than in a bare window of the same browser.
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { findChromium } from '../src/platform/main/find-chromium'
import { demoMember } from '../standins/web-service/seeds/members'
import { startWebService } from '../standins/web-service/server'
import display from '../tests/display'
import { goFirst, inPage, logIn, openTools, spawnApplication, whenAtHome, whenShown } from './shared/application'

const MOST = 1.5
const ROUNDS = 11

const folder = mkdtempSync(join(tmpdir(), 'glimmerfenn-bench-'))
const data = join(folder, 'desktop-Development')
const profiles = { main: join(`${data}-user`, 'browser'), bare: join(folder, 'bare') }
const running: ChildProcess[] = []

/** Opens a browser window without the application, and signs the member in to the web site there. */
async function openBareWindow(webUrl: string) {
  const root = process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []
  const flags = ['--remote-debugging-port=0', `--user-data-dir=${profiles.bare}`, '--no-first-run', ...root, '--app=data:text/html,Bare']
  running.push(spawn(findChromium()!, flags, { stdio: 'ignore' }))
  await inPage(profiles.bare, 'Bare', whenShown('Bare'))
  const tools = await openTools(profiles.bare, 'Bare')
  const authorization = `Basic ${btoa(`${demoMember.username}:${demoMember.password}`)}`
  const { headers } = await fetch(`${webUrl}/auth/basic-or-redirect?path=/`, { headers: { authorization }, redirect: 'manual' })
  const value = /session=([^;]*)/.exec(headers.get('set-cookie') ?? '')![1]!
  await tools.call('Network.setCookie', { name: 'session', value, url: webUrl })
  return tools
}

goFirst()
const endDisplay = process.env.DISPLAY ? undefined : await display()
const service = await startWebService()
try {
  // The web site of this benchmark gets any free port. The application accepts that only if the site's address names the computer
  // `localhost`.
  const webUrl = service.url.replace('127.0.0.1', 'localhost')
  mkdirSync(data)
  writeFileSync(join(data, 'endpoint.txt'), service.url)
  writeFileSync(join(data, 'web-endpoint.txt'), webUrl)
  running.push(spawnApplication(folder))
  await inPage(profiles.main, '?login', logIn)
  await inPage(profiles.main, '?main', whenAtHome)
  await inPage(profiles.main, '/app/career', whenShown('Last Rides'))
  const main = await openTools(profiles.main, '?main')
  const bare = await openBareWindow(webUrl)

  let count = 0
  /** Measures the time from the moment at which the window gets a page's address until the page's content is drawn. */
  async function open(window: 'main' | 'bare') {
    const path = `/app/embedded/app/workouts/list?visit=${++count}`
    const start = Date.now()
    if (window === 'bare') await bare.call('Page.navigate', { url: webUrl + path })
    else await main.call('Runtime.evaluate', { expression: `void (document.querySelector('iframe').src = '${webUrl}${path}')` })
    return (await inPage(profiles[window], path, whenShown('Endurance 30 min'))) - start
  }
  const times: { main: number; bare: number }[] = []
  // The first two rounds only fill the browser's caches and aren't measured.
  for (let round = -2; round < ROUNDS; round++) {
    const time = { main: await open('main'), bare: await open('bare') }
    if (round >= 0) times.push(time)
  }
  const median = (of: 'main' | 'bare') => times.map((time) => time[of]).sort((a, b) => a - b)[(ROUNDS - 1) / 2]!
  const ratio = median('main') / median('bare')
  console.log(`A page takes ${median('main')} ms in the main window, ${median('bare')} ms in a bare one`)
  console.log(`main window / bare = ${ratio.toFixed(2)} (at most ${MOST})`)
  if (ratio > MOST) process.exitCode = 1
  main.close()
  bare.close()
} finally {
  const ends = running.map((program) => program.exitCode ?? once(program, 'exit'))
  for (const program of running) program.kill()
  await Promise.all(ends)
  await service.close()
  rmSync(folder, { recursive: true, maxRetries: 10 })
  await endDisplay?.()
}
