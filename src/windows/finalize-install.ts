import './window.css'
import { machine } from '../platform/machine'

export function show() {
  const work = machine.atStart['install-finishing-type'] === 0 ? 'Install' : 'Update'
  document.getElementById('root')!.innerHTML = `
    <div class="progress">
      <div class="spinner" role="status" aria-label="Loading"></div>
      Completing GlimmerFenn ${work}
    </div>`
}
