import { defineMessages } from '../../../../members/locale/catalog'

export const activeRecovery = defineMessages({
  title: 'What is Active Recovery?',
  text: 'A short, very easy spin below 55% of FTP. Nothing in it should feel like training: you can sing, your legs turn lightly, and you get off fresher than you got on.',
  goalTitle: 'The Goal of Active Recovery',
  goal: 'Gentle pedaling loosens tired legs without adding to their work. It keeps the habit of riding alive on a day that belongs to rest.',
  first: 'Fresher Legs:',
  firstText: 'Light movement eases the stiffness that hard days leave behind.',
  second: 'Room to Adapt:',
  secondText: 'Fitness grows between hard workouts, and this ride leaves it the time.',
  third: 'Smooth Pedaling:',
  thirdText: 'With so little force on the pedals you can attend to an even, relaxed stroke.',
  closing: 'Resist adding a little more. If even this feels heavy, stop early or take the day off: that counts as recovery, too.',
})

export const sustainedEndurance = defineMessages({
  title: 'What is a Sustained Endurance Workout?',
  text: 'Long, steady riding between 55% and 75% of FTP, with only small changes of power. You can talk in full sentences from start to finish, though your legs will know about the last half hour.',
  goalTitle: 'The Goal of Sustained Endurance',
  goal: 'These rides build the aerobic base that all harder training stands on. Time does the work here, so stay in the range even when it feels too easy, keep your cadence comfortable, and eat and drink from the first half hour on.',
  first: 'Aerobic Fitness:',
  firstText: 'Your muscles grow more of the small vessels and mitochondria that turn oxygen into power.',
  second: 'Fuel Economy:',
  secondText: 'You learn to burn more fat at a given pace, and save carbohydrate for when it counts.',
  third: 'Low Strain:',
  thirdText: 'You can ride like this often and still be ready for the next hard day.',
})

export const burstsEndurance = defineMessages({
  title: 'What is an Endurance Workout with Bursts?',
  text: 'An easy endurance ride at 55% to 75% of FTP, with a handful of short sprints in it. Each lasts only seconds, and there is plenty of calm riding after it.',
  goalTitle: 'The Goal of Endurance with Bursts',
  goal: 'The steady part builds your aerobic base. The bursts wake up muscle fibers that easy riding lets sleep, and are over before they tire you.',
  first: 'Aerobic Fitness:',
  firstText: 'Nearly all of the ride is the patient work that lets you last longer.',
  second: 'Leg Speed:',
  secondText: 'Quick, powerful strokes teach your muscles to fire together.',
  third: 'Variety:',
  thirdText: 'A few lively moments make a long steady ride pass sooner.',
  closing:
    'Shift before the burst, speed up smoothly and stay loose in the shoulders. Then let your breathing settle at endurance power; there is no need to stop pedaling.',
})

export const sustainedTempo = defineMessages({
  title: 'What is a Sustained Tempo Workout?',
  text: 'Long efforts at 76% to 87% of FTP, with brief easy spells between them. It is a brisk pace: you can still speak, but in short sentences, and you have to keep your mind on it.',
  goalTitle: 'The Goal of Sustained Tempo',
  goal: 'Tempo trains you to hold a useful speed for a long time, as on a rolling road or a gradual climb. The first effort should feel almost too easy. Keep the power even, breathe deep and low, and take carbohydrates along, for this pace uses them up.',
  first: 'Muscular Endurance:',
  firstText: 'Your legs get used to pushing steadily, long after the novelty has gone.',
  second: 'Aerobic Fitness:',
  secondText: 'More pressure than on an endurance ride gets more out of a short hour.',
  third: 'Concentration:',
  thirdText: 'You practice staying on a number when nothing forces you to.',
})

export const intervalsTempo = defineMessages({
  title: 'What are Tempo Intervals?',
  text: "A few blocks at 76% to 87% of FTP, all at one power, with real rests between them. Each block is firm and rhythmic. You breathe noticeably, but your legs shouldn't burn.",
  goalTitle: 'The Goal of Tempo Intervals',
  goal: 'Dividing tempo into blocks lets you gather a good amount of it while form and attention stay fresh. It is a sound first step up from endurance riding.',
  first: 'Steady Pacing:',
  firstText: 'One power for the whole block teaches you what even effort feels like.',
  second: 'Muscular Endurance:',
  secondText: 'Minutes of moderate force add up, and the legs tire later.',
  third: 'Quick Recovery:',
  thirdText: 'You are usually ready to train again the next day.',
  closing: 'Choose a cadence that you could keep all day, and spin gently in the rests. The last block should look just like the first.',
})

export const sustainedSweetspot = defineMessages({
  title: 'What is a Sustained Sweet Spot Workout?',
  text: 'Long efforts at 88% to 94% of FTP that drift up and down a little within that range. Comfortably hard describes it well: a few words at a time, warm legs, and the sense that you could go on, though you would rather not.',
  goalTitle: 'The Goal of Sustained Sweet Spot',
  goal: 'Just below threshold, the training effect is large and the fatigue still modest. That makes it the workhorse of many training weeks.',
  first: 'More for Your Time:',
  firstText: 'An hour here does much of what a far longer easy ride would do.',
  second: 'Higher Sustainable Power:',
  secondText: 'Long minutes near threshold help to push it upward.',
  third: 'Patience:',
  thirdText: 'You learn to settle into an effort instead of fighting it.',
  closing: 'Start each effort calmly, and move about on the saddle now and then. Come fed, too: this is no ride for an empty stomach.',
})

export const intervalsSweetspot = defineMessages({
  title: 'What are Sweet Spot Intervals?',
  text: 'Even blocks at 88% to 94% of FTP, with several easy minutes after each. The first half of a block feels under control. In the second your breathing deepens, and holding the power becomes a decision.',
  goalTitle: 'The Goal of Sweet Spot Intervals',
  goal: 'You collect many minutes of strong riding, and the rests keep their quality high. As the weeks go by, blocks get longer and rests matter less.',
  first: 'Higher Sustainable Power:',
  firstText: 'Regular work close to threshold raises what you can hold for an hour.',
  second: 'Even Pacing:',
  secondText: 'A constant target shows at once when you start too fast.',
  third: 'Manageable Fatigue:',
  thirdText: 'It is hard enough to change you, and mild enough to repeat within days.',
  closing: 'Think of one block at a time. When it drags, shift up or down a gear: a new cadence often brings a second wind.',
})

export const hardStartsSweetSpot = defineMessages({
  title: 'What are Sweet Spot Hard Starts?',
  text: 'Every effort opens with a short push well above FTP, then settles at 88% to 94% for the long remainder. For a minute or two after the push, sweet spot feels harder than it is. Then it gets better, and that is the lesson.',
  goalTitle: 'The Goal of Sweet Spot Hard Starts',
  goal: 'Races and group rides seldom begin gently. Here you practice going hard early and then finding your rhythm, without easing off altogether.',
  first: 'Recovery Under Load:',
  firstText: 'Your body learns to clear the fatigue of the start while it keeps working.',
  second: 'Confidence:',
  secondText: 'You find out that heavy breathing calms down even at a good pace.',
  third: 'Muscular Endurance:',
  thirdText: 'Most of the effort is still long, steady sweet spot.',
  closing: 'Hit the target of the start, not more. As it drops, relax your hands and lengthen your breath.',
})

export const mixedSweetSpot = defineMessages({
  title: 'What are Sweet Spot Mixed Intervals?',
  text: 'One workout, two flavors: a set of short, sharp efforts, and longer ones around 88% to 94% of FTP. The short ones sting and pass. The long ones ask for patience from legs that have already worked.',
  goalTitle: 'The Goal of Sweet Spot Mixed Intervals',
  goal: 'Outside, power never stays in one place for long. This workout builds steady strength and teaches you to keep it after a change of pace. Ride the short efforts as written, not as hard as you can, so that enough is left for the long ones.',
  first: 'Versatility:',
  firstText: 'You train several abilities in one ride, and the switch between them.',
  second: 'Fatigue Resistance:',
  secondText: 'Holding sweet spot on used legs prepares you for the late part of a ride.',
  third: 'Attention:',
  thirdText: 'There is always something new ahead, so the hour passes quickly.',
})

export const overUndersSweetSpot = defineMessages({
  title: 'What are Sweet Spot Over-Unders?',
  text: 'Long efforts that swing back and forth: some minutes in the sweet spot, at 88% to 94% of FTP, then some at threshold or slightly over it. The overs raise your breathing, and the unders give you just enough to get it back.',
  goalTitle: 'The Goal of Sweet Spot Over-Unders',
  goal: 'You learn to recover while still riding strongly. This is the gentler way into over-unders, since the lower part lies well within your means.',
  first: 'Lactate Clearance:',
  firstText: 'Muscles practice using up what the harder minutes produce.',
  second: 'Feel for Threshold:',
  secondText: 'Crossing the line again and again teaches you where it is.',
  third: 'Ready for Hills:',
  thirdText: 'Climbs change their slope, and now so can you.',
  closing: 'Keep your cadence when the power rises, and let the gear do the work. Use each under to relax, not to stop.',
})

export const burstsSweetSpot = defineMessages({
  title: 'What is a Sweet Spot Workout with Bursts?',
  text: 'Long efforts at 88% to 94% of FTP, interrupted every few minutes by a burst of some seconds far above it. After each burst you return to sweet spot, not to rest.',
  goalTitle: 'The Goal of Sweet Spot with Bursts',
  goal: 'A steep ramp, a gap to close, a corner to sprint out of: such moments cost little if you can go straight back to your pace. That return is what you train.',
  first: 'Muscular Endurance:',
  firstText: 'The steady minutes build strength that lasts.',
  second: 'Snap:',
  secondText: 'You keep the ability to accelerate on legs that are already at work.',
  third: 'Composure:',
  thirdText: 'Bursts stop being a threat, as you know that they pass.',
  closing:
    'Add cadence first, then force, and stand up if you like. Afterwards breathe out long, and wait: in half a minute the pace feels normal again.',
})

export const sustainedThreshold = defineMessages({
  title: 'What is a Sustained Threshold Workout?',
  text: 'Long efforts at 95% to 105% of FTP, shifting slightly within that range. This is the hardest pace that you can hold for a long time. Breathing is deep and regular, talk is down to single words, and the legs burn quietly.',
  goalTitle: 'The Goal of Sustained Threshold',
  goal: 'You spend time right where your limit lies, to move it up. That helps in nearly every kind of riding, from long climbs to time trials.',
  first: 'Higher FTP:',
  firstText: 'Few workouts act on it as directly.',
  second: 'Mental Strength:',
  secondText: 'You get to know discomfort that is steady, and find that you can stay with it.',
  third: 'Race Pace:',
  thirdText: 'A long solo effort is ridden at just this power.',
  closing:
    'Come rested and fed. Hold back in the first minutes, and divide the rest into small pieces: to the next song, to the next step.',
})

export const intervalsThreshold = defineMessages({
  title: 'What are Threshold Intervals?',
  text: 'Steady blocks at 95% to 105% of FTP, commonly of 5 to 20 minutes, with easy spinning between them. A block starts out manageable, becomes serious halfway through, and ends when you are quite ready for it to end.',
  goalTitle: 'The Goal of Threshold Intervals',
  goal: 'The rests let you ride longer at threshold than you could in one go, and it is this total that raises your FTP. Aim for equal blocks. If the last one falls apart, the first was too eager; if you have to, lower the intensity a little rather than stop.',
  first: 'Higher FTP:',
  firstText: 'Repeated minutes at your limit tell your body to raise it.',
  second: 'Even Pacing:',
  secondText: 'You learn to spend your strength over the whole block.',
  third: 'Clear Progress:',
  thirdText: 'The same block feels easier after some weeks, and you will notice.',
})

export const hardStartsThreshold = defineMessages({
  title: 'What are Threshold Hard Starts?',
  text: 'Each effort begins with a push far above FTP, and goes on at threshold, 95% to 105%, without a pause. The start fills your legs. The minutes after it are the heart of the workout: hot, breathless, and a little better than you feared.',
  goalTitle: 'The Goal of Threshold Hard Starts',
  goal: 'You learn to keep your best steady pace after spending a lot at once, as after a fast start or an attack at the foot of a climb.',
  first: 'Lactate Clearance:',
  firstText: 'Your muscles must deal with the start while they ride at their limit.',
  second: 'Quick Oxygen Uptake:',
  secondText: 'The push brings heart and lungs up to speed early.',
  third: 'Nerve:',
  thirdText: 'You stop backing off when it burns in the first minute.',
  closing: 'Warm up properly. Ride the start at its target only, then look for your breathing rhythm before you look at the clock.',
})

export const mixedThreshold = defineMessages({
  title: 'What are Threshold Mixed Intervals?',
  text: "A set of short, hard repeats and a set of longer efforts around threshold, in one ride. The repeats get you out of breath and let you go again. The longer efforts don't: there the burn stays, and you stay with it.",
  goalTitle: 'The Goal of Threshold Mixed Intervals',
  goal: 'A fast ride asks for both punch and persistence, often within minutes. Training them together raises your FTP and keeps you from being good at one pace only. Read ahead on the chart, and begin the longer efforts a touch conservatively, because your legs remember the repeats.',
  first: 'Higher FTP:',
  firstText: 'The long efforts put in solid time at your limit.',
  second: 'Repeatability:',
  secondText: 'Short efforts with short rests teach you to go once more.',
  third: 'Race Readiness:',
  thirdText: 'You get used to efforts that come in no tidy order.',
})

export const overUndersThreshold = defineMessages({
  title: 'What are Threshold Over-Unders?',
  text: 'Efforts that cross your threshold again and again: a minute or more slightly below FTP, then as much slightly above it. The overs build up a burn. The unders are too hard to rest in, yet the burn fades there if you let it.',
  goalTitle: 'The Goal of Threshold Over-Unders',
  goal: 'Your body gets better at processing lactate while you keep the pressure on. This is what lets you answer a change of speed and not pay for it minutes later.',
  first: 'Lactate Clearance:',
  firstText: 'What the overs produce becomes fuel in the unders.',
  second: 'Higher FTP:',
  secondText: 'The average sits right at your limit.',
  third: 'Resolve:',
  thirdText: 'You practice going up again before you feel ready.',
  closing:
    'Change power smoothly, with the same cadence. The third over is usually the worst; decide beforehand that you will ride the fourth.',
})

export const burstsThreshold = defineMessages({
  title: 'What is a Threshold Workout with Bursts?',
  text: 'Long efforts around FTP, with a few seconds of far higher power every couple of minutes. There is no rest after a burst, only threshold, and at first that hardly feels like a relief.',
  goalTitle: 'The Goal of Threshold with Bursts',
  goal: 'Strong riders are dropped less often by the pace than by its changes. You learn to accelerate at your limit and to hold the line afterwards.',
  first: 'Higher FTP:',
  firstText: 'Nearly all of the effort is honest threshold work.',
  second: 'Punch Under Pressure:',
  secondText: 'You train the acceleration that counts: the one on tired legs.',
  third: 'Fast Settling:',
  thirdText: 'Pulse and breath find their way back sooner each week.',
  closing:
    'Keep the bursts short and crisp, with no extra watts for show. If you struggle to come back to the target, soften the bursts first and save the steady part.',
})

export const supraThreshold = defineMessages({
  title: 'What is a Long Suprathreshold Workout?',
  text: 'Long, even efforts a few percent above FTP. For some minutes they pass for threshold. Then breathing quickens, the burn climbs slowly, and it keeps climbing until the end.',
  goalTitle: 'The Goal of Long Suprathreshold',
  goal: 'Above threshold no balance lasts, but you can learn to delay the moment when it tips. That is how a climb of ten minutes is won, and it pulls your FTP upward.',
  first: 'Longer at the Limit:',
  firstText: 'You gain minutes at a pace that used to finish you.',
  second: 'Stronger Aerobic Engine:',
  secondText: 'Heart and lungs work near their full capacity for a good while.',
  third: 'Honest Pacing:',
  thirdText: 'There is no room for a fast start, so you learn to do without.',
  closing:
    'Keep the first third calm and your upper body still. In the last third count breaths instead of minutes, and take the full rest afterwards.',
})

export const rampsThreshold = defineMessages({
  title: 'What are Threshold Ramps?',
  text: 'Efforts that climb. Each starts about at threshold and grows harder step by step, until the last minutes are clearly above FTP. The beginning is almost inviting, and the end takes all your attention.',
  goalTitle: 'The Goal of Threshold Ramps',
  goal: 'You learn to raise the pace when you are already tired, as in the last kilometer of a climb. The early steps give you solid threshold time on the way.',
  first: 'Strong Finish:',
  firstText: 'You get used to giving most at the end.',
  second: 'Higher FTP:',
  secondText: 'Work on both sides of threshold helps to lift it.',
  third: 'Body Awareness:',
  thirdText: 'A step at a time, you feel how breath and legs answer to more power.',
  closing:
    'Save your strength in the first steps, as nobody asks for more there. With each new step add a little cadence, and keep your grip loose.',
})
