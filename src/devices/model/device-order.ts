export { compareDevicesForDisplay as compareDevices } from '../protocols/display-order'
