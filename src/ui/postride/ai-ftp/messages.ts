import { defineMessages } from '../../../members/locale/catalog'

/**
 * Headings after the member has accepted or refused a new FTP. "rejected" means that they kept the old FTP; the others tell how the FTP has
 * changed.
 */
export const resultHeadings = defineMessages({
  increase: 'What Comes Next?',
  'not-changed': 'What Comes Next?',
  decrease: 'We’ve Reduced the Intensity of Your Workouts',
  rejected: 'What Comes Next?',
})

export const resultTexts = defineMessages({
  increase:
    'Your FTP has been updated to {ftp}. Your Rider Levels adjusted downward in proportion, giving you room to improve at your new FTP.',
  'not-changed': 'Your Rider Levels and FTP haven’t changed—they’re still up to date for your current training.',
  decrease:
    'We’ve updated your FTP to {ftp}. This reduces the intensity of your workouts to set you up for success. Plan Adaptation will continue monitoring your workouts to optimize your training.',
  rejected: 'You didn’t accept your detected FTP, so your Rider Levels and FTP haven’t changed.',
})

/** Titles of the page that presents a new FTP. They depend on whether the FTP was detected or only adjusted. */
export const revealTitles = defineMessages({
  estimate: 'New AI FTP Estimate',
  adjustment: 'FTP Adjustment',
  aiAdjustment: 'AI FTP Adjustment',
  top: 'FTP Adjustment',
})

export const revealHeadings = defineMessages({
  increase: '{firstName}, Your Hard Work Has Paid Off!',
  'not-changed': 'Your Current FTP Still Looks Good!',
  decrease: 'We Detected a Change in Your FTP.',
  adjustment: "Let's Get You Back on Track.",
  aiAdjustment: "Let's Get You Back on Track.",
  top: 'You’ve Reached the Top of Your Progression!',
})

export const revealTexts = defineMessages({
  increase:
    'We detected an increased FTP. If you accept it, your Rider Levels will adjust, matching your training to your growing fitness.',
  'not-changed':
    'Rider Levels reflect the daily progress of your training, while it often takes a few weeks or longer for your FTP to change. Tracking both lets us match every workout to your abilities and needs!',
  decrease: 'We’ll use your Rider Levels and newly updated FTP to optimize your training.',
  adjustment: 'After analyzing your workout, we think this small change in FTP will set you up for success.',
  aiAdjustment: 'We’ve detected a change in FTP after analyzing your workout and recent training history.',
  top: 'Your capabilities are increasing! Plan Adaptation will use this FTP adjustment to give you better workouts in the Specialty phase.',
})

export const revealNotes = defineMessages({
  adjustment: "This isn't an AI FTP Estimate. Adjusting your FTP won't reset the countdown to your next AI FTP Estimate.",
  aiAdjustment: 'Your new AI FTP will get you back on track and calibrate your workouts to your current fitness level.',
})

export const rejectionAnswers = defineMessages({
  aiFtpTooHigh: 'AI FTP Estimate was too high',
  aiFtpTooLow: 'AI FTP Estimate was too low',
  tooCloseToCurrent: 'AI FTP Estimate was too close to current FTP',
  curious: 'Just curious to see my AI FTP Estimate',
  other: { text: 'Other', context: 'answer: another reason' },
})

/** Lines that tell the progress while an FTP is being detected. */
export const detectionSteps = defineMessages({
  workouts: 'Evaluating Workouts and Rides',
  fitness: 'Identifying Changes in Fitness',
  levels: 'Verifying Rider Levels',
  ftp: 'Calculating FTP',
})

/** Headings of the pages that say why no FTP can be detected. "unknown" is for reasons that were added to the web service later. */
export const unavailableHeadings = defineMessages({
  error: 'Uh oh!',
  unknown: 'Error',
})

export const unavailableTexts = defineMessages({
  error: 'Looks like there was an error while processing your data. Please retry in a few minutes.',
  unknown: 'Messages for reason {reason} not implemented.',
})

export const messages = defineMessages({
  learnMore: 'Learn More',
  learnMoreName: 'Learn More. Select to open a support article about AI FTP Estimate. This link exits the application',
  gotIt: 'Got It!',
  continue: 'Continue',
  cancel: 'Cancel',
  next: 'Next',
  skip: 'Skip',
  failed: 'Something went wrong, please try again.',
  validity:
    '{days, plural, one {You can trigger AI FTP Estimate every # day. In the meantime, we’ll automatically monitor every ride and workout and let you know if we detect a significant change in your fitness.} other {You can trigger AI FTP Estimate every # days. In the meantime, we’ll automatically monitor every ride and workout and let you know if we detect a significant change in your fitness.}}',

  // The offer after a ride
  available: 'AI FTP Available!',
  about: 'About AI FTP Estimate',
  aboutText:
    'AI FTP Estimate looks at all your training (indoors, outdoors, structured, and unstructured) to understand your fitness and detect your FTP.',
  detectNewFtp: 'Detect Your New FTP?',
  detectFtp: 'Detect FTP',
  notReady: 'Not ready to detect?',
  remindMe: 'Remind Me Later',
  whenToRemind: 'When Should We Remind You?',
  selectOption: 'Select an option',
  afterNextWorkout: 'After my next workout',
  inOneWeek: 'In 1 Week',
  inTwoWeeks: 'In 2 Weeks',
  remindAfterNextWorkout: 'AI FTP Estimate is available. We will remind you after your next workout.',
  isAvailable: 'AI FTP Estimate is available.',
  remindIn: '{days, plural, one {We will remind you tomorrow.} other {We will remind you in # days.}}',
  finish: 'Finish',

  // Texts that say after a ride why no FTP can be detected.
  availableIn: 'New AI FTP Estimate available in',
  availableInText:
    "If we detect a change in your FTP before this, we'll let you know. Otherwise, Rider Levels will guide your training between AI FTP Estimates.",
  specialtyPhase: "Plan Adaptation guides you to peak fitness in the Specialty Phase and won't use AI FTP Estimate.",
  specialtyPhaseText:
    "We don't recommend updating your FTP in the Specialty Phase so we can fine-tune your fitness for your main goal. If you want to use AI FTP Estimate, you can find it in the Account section.",
  ridesMissing:
    '{remaining, plural, one {# workout away from unlocking AI FTP Estimate} other {# workouts away from unlocking AI FTP Estimate}}',
  ridesMissingText:
    "{requiredCount, plural, one {AI FTP Estimate requires # recently completed indoor GlimmerFenn workout to accurately detect your FTP. So far, you've done {currentCount}.} other {AI FTP Estimate requires # recently completed indoor GlimmerFenn workouts to accurately detect your FTP. So far, you've done {currentCount}.}}",
  verifyBiometrics:
    'AI FTP Estimate needs your weight and date of birth for accurate results. Please verify this information on the next step.',
  days: '{days, plural, one {# day} other {# days}}',
  hours: '{hours, plural, one {# hour} other {# hours}}',
  daysAndHours: '{days, plural, one {# day} other {# days}} and {remainingHours, plural, one {# hour} other {# hours}}',
  lessThanAnHour: '< 1 hour',
  ago: '{timeAgo} ago',
  day: '{days, plural, one {day} other {days}}',
  hr: 'hr',
  min: 'min',
  sec: 'sec',

  // Before the detection
  aiFtp: 'AI FTP Estimate',
  aiFtpText: 'AI FTP Estimate analyzes all your indoor and outdoor rides, detecting changes in your FTP without tests or all-out efforts.',
  oftenEnough: '{days, plural, one {You can trigger AI FTP Estimate every # day.} other {You can trigger AI FTP Estimate every # days.}}',
  detectMyFtp: 'Detect My FTP',
  loadTest: 'Still want to test? Load {children}',

  // While the detection runs
  detecting: 'Detecting Your FTP...',
  detectingText: 'AI FTP Estimate is analyzing your recent indoor and outdoor rides to see if your FTP has changed.',

  // Accepting or rejecting the new FTP
  adjustFtp: 'Adjust FTP ({ftp})',
  acceptFtp: 'Accept FTP ({ftp})',
  keepFtp: 'Keep Current FTP ({ftp})',
  level: 'Level',
  whyKept: 'Why did you keep your current FTP?',
  whyKeptText: 'Your feedback helps us improve our product and features.',
  tellMore: 'Tell us more...',

  // After the decision
  keepAnEye: "We'll keep an eye on all your indoor and outdoor rides and let you know if your FTP changes.",
  testReplaced: 'Your previously scheduled FTP test has been replaced with a workout: {children}.',
  load: 'Load {children}',

  // Texts of the pages that explain why no FTP can be detected.
  completed: '{requiredCount, plural, one {{currentCount} of # workout completed} other {{currentCount} of # workouts completed}}',
  completeMore:
    '{remaining, plural, one {Complete # More Workout to Unlock AI FTP Estimate} other {Complete # More Workouts to Unlock AI FTP Estimate}}',
  completeMoreText:
    "{requiredCount, plural, one {AI FTP Estimate needs # recently completed indoor GlimmerFenn workout to accurately detect your FTP; so far, you've done {currentCount}. Check back after completing # workout to unlock AI FTP Estimate!} other {AI FTP Estimate needs # recently completed indoor GlimmerFenn workouts to accurately detect your FTP; so far, you've done {currentCount}. Check back after completing # workouts to unlock AI FTP Estimate!}}",
  stillValid: 'Your Recent AI FTP Estimate is Still Valid and Up to Date.',
  recentlyDetected: 'AI FTP Estimate recently analyzed all your indoor and outdoor rides and detected an FTP of {ftp}.',
  recentEstimate: 'Recent AI FTP Estimate',
  stillAvailable: 'Your Recent AI FTP Estimate is Still Available.',
  stillRecommended:
    'AI FTP Estimate recently analyzed all your indoor and outdoor rides and detected an FTP of {ftp}. We still recommend this FTP for your training, and you can accept it by clicking the button below.',
  gotItAfterError: 'Got it!',
  somethingWentWrong: 'Uh Oh! Something Went Wrong.',
  unplugged: "Our engineers have been alerted. In the meantime, we've unplugged it and plugged it back in, so let's give it another try.",
  tryAgain: 'Try Again',
})
