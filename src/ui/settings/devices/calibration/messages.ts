import { defineMessages } from '../../../../members/locale/catalog'

export const messages = defineMessages({
  calibrateNow: 'Calibrate Now',
  calibrating: 'Calibrating...',
  calibrated: 'Calibrated',
  recommended: 'Recommended before every workout.',
  cancel: 'Cancel',

  // Power meters
  manualZero: 'Manual Zero',
  recommendedWithoutOffset: 'Recommended before every workout. Calibration offset not supported with this device.',
  zeroAdvice: 'Your power meter should be zeroed prior to riding for accurate readings. Remove weight from pedals before calibrating.',
  offset: 'Offset',
  calibratingPowerMeter: 'Calibrating Your Power Meter',
  calibratingPowerMeterText: "Remove your feet from pedals and set to 6 and 12 o'clock (up and down) before calibrating.",
  calibrate: 'Calibrate',

  // Trainers
  calibration: 'Calibration',
  automaticCalibration: 'Automatic Calibration',
  automaticCalibrationText:
    'Your trainer uses built-in sensors to continuously adjust and calibrate itself during your workout (usually when you coast or stop pedaling). No manual calibration is required.',
  calibratesItself: 'This trainer calibrates automatically while you ride.',
  spindownCalibration: 'Spindown Calibration',
  spindownCalibrationText:
    'Perform a quick spindown calibration to ensure the power readings from your electronic trainer are accurate. You should recalibrate your device before every workout for accurate power data.',
  notSupported: 'This device does not support calibration.',
  determining: 'Determining calibration status...',
  notSupportedShort: 'Does not support Calibration',

  // Steps of a spin-down
  speedUp: 'Speed Up',
  speedUpUntil: 'Speed up until you reach\u00a0{speed}{unit}',
  hold: 'Hold {0}{1} for 20 seconds',
  kilometresPerHour: 'KPH',
  milesPerHour: 'MPH',
  secondsLeft: '{seconds} seconds remaining',
  stopPedaling: 'Stop Pedaling',
  coast: 'Coast and let your speed drop to 0',
  calibratingDevice: 'Calibrating',

  // Result of a calibration
  failed: 'Calibration Failed',
  tryAgainQuestion: 'Would you like to try again?',
  tryAgain: 'Try Again',
  spindownSuccessful: 'Spindown Calibration Successful',
  finish: 'Finish',
})
