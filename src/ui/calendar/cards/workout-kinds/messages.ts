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

export const intervalsV02 = defineMessages({
  title: 'What are VO2 Max Intervals?',
  text: 'Efforts of a few minutes at 106% to 120% of FTP, each followed by easy spinning. Within a minute you breathe as fast and deep as you can. The legs have more to give than the lungs, at least in the first efforts.',
  goalTitle: 'The Goal of VO2 Max Intervals',
  goal: 'The more time you spend close to your greatest oxygen uptake, the more it grows. That raises the ceiling under which all your other fitness lives.',
  first: 'Greater Oxygen Uptake:',
  firstText: 'Your heart learns to pump more blood with every beat.',
  second: 'Room Above Threshold:',
  secondText: 'With a higher ceiling your FTP can rise further.',
  third: 'Power for Short Climbs:',
  thirdText: 'Hills of a few minutes are ridden at this intensity.',
  closing:
    'Keep your cadence high and breathe out fully. Judge an effort only after its first minute, and use the whole rest, pedaling lightly.',
})

export const traditionalV02 = defineMessages({
  title: 'What are Traditional VO2 Max Intervals?',
  text: 'The classic form: a few equal efforts of around three minutes, near the top of the range from 106% to 120% of FTP, with about as long to recover. The first minute goes well, the second gets loud, and the third is pure will.',
  goalTitle: 'The Goal of Traditional VO2 Max',
  goal: 'Efforts this long and this hard bring you to your greatest oxygen uptake and keep you there for a while. Few minutes of training count for as much.',
  first: 'Greater Oxygen Uptake:',
  firstText: 'Each effort ends with heart and lungs working at their limit.',
  second: 'A Clear Measure:',
  secondText: 'Equal efforts show how well you repeat yourself.',
  third: 'Toughness:',
  thirdText: 'You learn that the last thirty seconds can be survived.',
  closing: 'Ride this one rested. Start exactly on target, spin fast rather than push hard, and let the rests be truly easy.',
})

export const supraV02 = defineMessages({
  title: 'What are Long VO2 Max Efforts?',
  text: 'Efforts above threshold that last longer than usual for this zone, and so stay in its lower part, a little over 106% of FTP. You reach full breath slowly, then live with it for several minutes.',
  goalTitle: 'The Goal of Long VO2 Max Efforts',
  goal: 'Instead of touching your limit many times, you approach it and stay. This ties the top end of your fitness to the staying power that races ask for.',
  first: 'Long Time at High Uptake:',
  firstText: 'The later minutes bring your oxygen use close to its maximum.',
  second: 'Fatigue Resistance:',
  secondText: "Legs and mind get used to a burn that doesn't let up.",
  third: 'Climbing Strength:',
  thirdText: 'This is the power for hills of five to ten minutes.',
  closing:
    'Let the effort come to you: if the first two minutes feel hard, check your cadence and loosen your shoulders. Near the end, look no further than the next ten breaths.',
})

export const rampsV02 = defineMessages({
  title: 'What are VO2 Max Ramps?',
  text: 'Efforts that begin near threshold and rise in steps, deep into the VO2 Max range. Your breath follows each step a little late. By the last one it has caught up, and there is nothing left to hide behind.',
  goalTitle: 'The Goal of VO2 Max Ramps',
  goal: 'The early steps set your oxygen uptake in motion, so that the hard ones count from their first second. You train your top end without a brutal start.',
  first: 'Greater Oxygen Uptake:',
  firstText: 'You end each effort at full breath, well prepared for it.',
  second: 'Finishing Speed:',
  secondText: 'Going faster while tired is what decides many races.',
  third: 'Control:',
  thirdText: 'You learn to spend just as much as each step needs.',
  closing:
    'Be modest at the bottom. With each step raise your cadence by a few turns before you press harder, and know that the highest step is also the last.',
})

export const overUndersV02 = defineMessages({
  title: 'What are VO2 Max Over-Unders?',
  text: 'Within one long effort the power swings between clearly above threshold and about at it. The overs take your breath away. The unders, hard work on any other day, have to serve as your rest.',
  goalTitle: 'The Goal of VO2 Max Over-Unders',
  goal: 'Since you never really stop, your oxygen uptake stays high the whole time. You also learn to take a second attack, and a third, before the first is forgotten.',
  first: 'Sustained High Uptake:',
  firstText: 'Heart and lungs get no chance to slow down between the overs.',
  second: 'Lactate Clearance:',
  secondText: 'Your muscles clean up while they go on working.',
  third: 'Staying Power:',
  thirdText: 'You practice following when the pace changes at its hottest.',
  closing:
    'Save nothing for the under, and expect no miracle from it. Two slow breaths out as the power drops will help more than looking at the time left.',
})

export const mixedV02 = defineMessages({
  title: 'What are VO2 Max Mixed Intervals?',
  text: 'A set of short, snappy repeats, then longer efforts above threshold, or the other way round. The repeats tire your legs, and the long efforts test your breath. Together they leave few excuses.',
  goalTitle: 'The Goal of VO2 Max Mixed Intervals',
  goal: 'Different lengths reach your greatest oxygen uptake by different roads, and variety keeps you willing. The mixture also resembles a hilly race, in which no two efforts are alike. Look at the chart beforehand, give each set its own rhythm, and treat the rest between sets as part of the workout: drink, sit up, spin.',
  first: 'Greater Oxygen Uptake:',
  firstText: 'Both kinds of effort gather minutes near your limit.',
  second: 'Adaptability:',
  secondText: 'You switch between quick and lasting power without a long pause.',
  third: 'Fresh Motivation:',
  thirdText: 'A new task every few minutes makes hard work easier to begin.',
})

export const attacksV02 = defineMessages({
  title: 'What are VO2 Max Attacks?',
  text: 'A volley of short surges far above FTP, with little rest between them, and then a spell at threshold. It is like breaking away: you jump, jump again, and must keep going once you are clear.',
  goalTitle: 'The Goal of VO2 Max Attacks',
  goal: 'The surges drive your breathing up quickly, and the steady part holds it there. So you train your oxygen uptake in just the pattern that a race demands.',
  first: 'Repeated Surges:',
  firstText: 'You can answer the next move while others still recover from the last.',
  second: 'Holding the Gap:',
  secondText: 'You find your pace again with burning legs.',
  third: 'Greater Oxygen Uptake:',
  thirdText: 'Surges and steady riding together keep it high for minutes.',
  closing:
    "Make the surges equal, and don't win the first one. When the steady part comes, sit down, drop your shoulders and find an even cadence.",
})

export const floatSetsV02 = defineMessages({
  title: 'What are VO2 Max Float Sets?',
  text: 'Short, hard efforts follow each other quickly, and between them you float: you ease off only to around threshold instead of resting. The first few feel playful. Soon the floats become too short, and your breath stays high until the set is over.',
  goalTitle: 'The Goal of VO2 Max Float Sets',
  goal: 'A full rest would let your oxygen uptake fall. Floating keeps it up, so a set of small pieces works like one long effort that you could hardly have ridden.',
  first: 'Time Near Your Limit:',
  firstText: 'Even the easier seconds count toward it.',
  second: 'Recovery at Speed:',
  secondText: 'You learn to catch your breath without losing the wheel in front.',
  third: 'Rhythm:',
  thirdText: 'Quick changes make you smooth with gears and cadence.',
  closing: 'Take the floats seriously: neither push nor coast. Between sets, rest as deeply as you can.',
})

export const onOffsV02 = defineMessages({
  title: 'What are VO2 Max On-Offs?',
  text: 'Many short efforts, mostly well under a minute, each with a short easy spell after it. Any single one is no trouble. But they come faster than your breath can settle, and halfway through the set you are working as hard as in a long effort.',
  goalTitle: 'The Goal of VO2 Max On-Offs',
  goal: 'Short pauses spare the legs, while heart and lungs hardly notice them. So you gather more minutes at high oxygen uptake than you could in one piece.',
  first: 'Greater Oxygen Uptake:',
  firstText: 'It rises over the set and stays up.',
  second: 'Quick Legs:',
  secondText: 'You practice getting up to power within a stroke or two.',
  third: 'A Friendly Start:',
  thirdText: 'For many riders this is the easiest way into the zone.',
  closing: 'Keep turning the pedals in the offs, and stay in the same gear if you can. Count them down in groups of three or four.',
})

export const intervalsAnaerobic = defineMessages({
  title: 'What are Anaerobic Intervals?',
  text: 'Short, fierce efforts above 120% of FTP, from half a minute to about two minutes, with long rests. They start with a feeling of strength. Then the legs fill up, and the last seconds seem to last twice as long.',
  goalTitle: 'The Goal of Anaerobic Intervals',
  goal: 'At this power your body needs energy faster than oxygen can deliver it. You enlarge that reserve, and get used to drawing on it.',
  first: 'Anaerobic Capacity:',
  firstText: 'You can do more work above threshold before you have to ease off.',
  second: 'Power for Decisive Moments:',
  secondText: 'Short hills and closing gaps call for just this.',
  third: 'Tolerance:',
  thirdText: 'A strong burn becomes something that you know and can ride through.',
  closing:
    'Quality is everything, so take the rests in full and very lightly. Begin each effort with a firm gear, steady hips and a quick cadence.',
})

export const attacksAnaerobic = defineMessages({
  title: 'What are Anaerobic Attacks?',
  text: 'Explosive surges, far above FTP and close together, and after them a stretch at threshold. Your legs are heavy before the steady riding has even begun. That is intended.',
  goalTitle: 'The Goal of Anaerobic Attacks',
  goal: 'An attack succeeds by what follows it. You train the jump that opens a gap, the next one when somebody comes back, and the pace that makes it last.',
  first: 'Explosive Power:',
  firstText: 'You get from cruising to full force within a few strokes.',
  second: 'Repeatability:',
  secondText: 'Brief rests teach your muscles to be ready again soon.',
  third: 'Steadiness After Effort:',
  thirdText: 'You settle into threshold when every fiber asks for a break.',
  closing:
    "Warm up thoroughly. Attack from a gear that you can turn over fast, and then ride the steady part by feel: heavy breathing is fine, panic isn't. Stand up for a surge if it helps.",
})

export const onOffsAnaerobic = defineMessages({
  title: 'What are Anaerobic On-Offs?',
  text: "Sets of very short efforts above 120% of FTP, with easy spells between them that are just long enough to go again. The first are almost fun. Toward the end of a set each one starts on legs that haven't forgotten the last.",
  goalTitle: 'The Goal of Anaerobic On-Offs',
  goal: 'Criteriums, mountain bike trails and lively group rides consist of such accelerations by the dozen. You train to make the thirtieth as good as the third.',
  first: 'Repeatability:',
  firstText: 'Your reserve for hard efforts fills up again faster.',
  second: 'Acceleration:',
  secondText: 'Many starts make for a quick and tidy one.',
  third: 'Anaerobic Capacity:',
  thirdText: 'In short pieces you can do a lot of very hard work.',
  closing:
    "Don't go beyond the target early in a set, however fresh you are. In the offs let the legs spin, loosen your fingers, and be in your gear before the next one.",
})

export const stepsAnaerobic = defineMessages({
  title: 'What are Anaerobic Steps?',
  text: 'Groups of short efforts in which each is harder than the one before, with a breather after every step. The first lies a little above threshold, the last far beyond 120% of FTP. You always know that the worst is still to come, and also how far away it is.',
  goalTitle: 'The Goal of Anaerobic Steps',
  goal: 'You learn to find more power when you are already tired, and to judge how much is left. Each group leads you up to your best effort with warm muscles.',
  first: 'Anaerobic Capacity:',
  firstText: 'The upper steps draw deep on your reserve.',
  second: 'A Fine Sense of Effort:',
  secondText: 'You feel the difference between hard, very hard and nearly all.',
  third: 'A Late Kick:',
  thirdText: 'Your strongest moment comes last, as in a race.',
  closing: 'Treat the lower steps as preparation, and ride them neatly. Before the top one take a deep breath, shift, and commit.',
})

export const maxEffortAnaerobic = defineMessages({
  title: 'What are Anaerobic Max Efforts?',
  text: 'A small number of sprints with everything that you have, each only seconds long, and minutes of very easy riding between them. There is no pacing here. You are surprised by the force, then by how quickly it fades.',
  goalTitle: 'The Goal of Anaerobic Max Efforts',
  goal: 'Full sprints teach your nerves to call on all muscle fibers at once. That can only be practiced fresh, which is why the rests are so long.',
  first: 'Peak Power:',
  firstText: 'Your fastest strokes become stronger.',
  second: 'Sprint Technique:',
  secondText: 'You practice position, gear and timing without a crowd around you.',
  third: 'Little Fatigue:',
  thirdText: 'The total time at work is short, so you recover soon.',
  closing:
    'Tighten your shoes, hold the drops and check that the bike stands firmly. Go all out from the first stroke to the last. If a sprint is clearly weaker than the others, rest for longer before the next.',
})

export const mixedAnaerobic = defineMessages({
  title: 'What are Anaerobic Mixed Intervals?',
  text: "Hard bursts in several forms: some lead straight into a few minutes near threshold, others stand alone with an easy spell after them. You never quite get used to it, and your legs can't choose a favorite.",
  goalTitle: 'The Goal of Anaerobic Mixed Intervals',
  goal: 'Real rides ask for a sprint now, a chase next and a second sprint when you hoped for a rest. You train your strongest efforts along with what surrounds them.',
  first: 'Anaerobic Capacity:',
  firstText: 'Each burst uses up your reserve, and so enlarges it over time.',
  second: 'Versatility:',
  secondText: 'You can go hard from rest, and carry on after going hard.',
  third: 'Presence of Mind:',
  thirdText: 'You keep thinking clearly when your pulse is high.',
  closing:
    'Look at what comes after a burst before you start it. If steady riding follows, stay exactly on target; if a rest follows, you may be a bit more generous.',
})
