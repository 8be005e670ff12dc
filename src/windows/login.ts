import { config } from '../core/config'

document.getElementById('root')!.textContent = `${config.productName} ${config.version}`
