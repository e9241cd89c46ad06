// Writes the table of emoji that rich messages offer: node art/list-emoji.mjs
// Only emoji that all phones have supported for years.
import { writeFileSync } from 'node:fs'
import groups from 'unicode-emoji-json/data-by-group.json' with { type: 'json' }

const NEWEST = 11
/**
 * Emoji to slug, in the order of the data. Ranges in the lists below are cut from this order.
 */
const known = new Map()
for (const { emojis } of groups) {
  for (const { emoji, slug, emoji_version } of emojis) if (Number(emoji_version) <= NEWEST) known.set(emoji, slug)
}
/**
 * Drops only a selector at the very end; those inside a joined sequence stay.
 */
const bare = emoji => emoji.replace(/\ufe0f$/, '')
/**
 * Lets the lists name an emoji with or without its final selector and still get the spelling of
 * the data. `pair` relies on that spelling when it appends a sign and looks up the result.
 */
const byBare = new Map([...known.keys()].map(emoji => [bare(emoji), emoji]))
const inOrder = [...known.keys()]

/** Expands a list of emoji. "a-b" is a range of code points. */
function list(text) {
  return text
    .trim()
    .split(/\s+/)
    .flatMap(part => {
      // A part without a hyphen is a range of one.
      const [from, to = from] = part.split('-').map(emoji => byBare.get(bare(emoji)))
      // Stops at a typing error, and also at an emoji that is newer than `NEWEST`.
      if (!from || !to) throw new Error(`Unknown emoji in ${part}`)
      // Goes by position in the data, not by number, and includes both ends: ♈-♓ gives the twelve
      // signs of the zodiac. A range written backwards gives nothing, without an error.
      return inOrder.slice(inOrder.indexOf(from), inOrder.indexOf(to) + 1)
    })
}
const without = (text, left) => list(text).filter(emoji => !list(left).includes(emoji))

/** Of emoji with a neutral, male and female form two are listed: the neutral one looks like one of the others. */
const ZWJ = '\u200d'
const [WOMAN, MAN] = ['♀️', '♂️'].map(sign => ZWJ + sign)
/** Emoji whose neutral form is drawn as a woman. */
const drawnAsWoman = list('🙍 🙎 🙅 🙆 💁 🙋 💆 💇 👯')
/**
 * Here the neutral form is left out and both gendered forms are listed.
 */
const both = list('🦸 🦹 🧙 🧚 🧛 🧜 🧝 🧞 🧟')
function pair(sign) {
  const [woman, man] = [sign + WOMAN, sign + MAN]
  if (!known.has(woman)) return [sign]
  if (both.includes(sign)) return [woman, man]
  return drawnAsWoman.includes(sign) ? [sign, man] : [woman, sign]
}
const womanOf = emoji => emoji.replace(`👨${ZWJ}`, `👩${ZWJ}`)
function people(text) {
  // Ranges bring the gendered forms along. They are dropped here because `pair` adds them again
  // beside their neutral form.
  const signs = list(text).filter(emoji => !emoji.endsWith(WOMAN) && !emoji.endsWith(MAN))
  return signs.flatMap(sign => {
    if (sign.startsWith(`👩${ZWJ}`)) return []
    return womanOf(sign) === sign ? pair(sign) : [womanOf(sign), sign]
  })
}

/**
 * The clock faces are 24 consecutive code points: twelve full hours, then twelve half hours.
 */
const clocks = Array.from({ length: 24 }, (_, hour) => String.fromCodePoint(0x1f550 + hour)).join(' ')
/**
 * Keys and emoji are written out in the order they have here. An emoji may stand in one category
 * only, or the check before writing fails.
 */
const categories = {
  符号: list(`💯 🔢 ❤️ 🧡 💛 💚 💙 💜 🖤 💔 ❣️ 💕 💞 💓 💗 💖 💘 💝 💟 ☮️ ✝️ ☪️ 🕉️ ☸️ ✡️ 🔯 🕎 ☯️ ☦️ 🛐 ⛎ ♈-♓
    🆔 ⚛️ 🉑 🈶 🈚 🈸 🈺 🈷️ 🉐 ㊙️ ㊗️ 🈴 🈵 🈹 🈲 🈳 🈂️ 🈁 🈯 🅰️ 🅱️ 🆎 🆑 🅾️ 🆘 🆚 💮 ❌ ⭕ 🛑 ⛔ 📛 🚫 💢 ♨️ 🚷 🚯 🚳 🚱 🔞 📵
    🚭 ❗ ❕ ❓ ❔ ‼️ ⁉️ 🔅 🔆 〽️ ⚠️ 🚸 🔱 ⚜️ 🔰 ♻️ ☢️ ☣️ ✅ 💹 ❇️ ✳️ ✴️ ❎ 🌐 💠 Ⓜ️ 🌀 💤 🏧 🚾 ♿ 🅿️ 🛂 🛃 🛄 🛅 🚹 🚺 🚼 🚻 🚮 🚰
    🎦 📶 📴 📳 🔣 ℹ️ 🔤 🔡 🔠 🆖 🆗 🆙 🆒 🆕 🆓 0️⃣-🔟 #️⃣ *️⃣ ⏏️ ▶️ ⏸️ ⏯️ ⏹️ ⏺️ ⏭️ ⏮️ ⏩ ⏪ ⏫ ⏬ ◀️ 🔼 🔽 ➡️ ⬅️ ⬆️ ⬇️ ↗️ ↘️ ↙️ ↖️ ↕️
    ↔️ ↪️ ↩️ ⤴️ ⤵️ 🔀 🔁 🔂 🔄 🔃 ➕ ➖ ➗ ✖️ ♾️ 💲 💱 ™️ ©️ ®️ 〰️ ➰ ➿ 🔚 🔙 🔛 🔝 🔜 ✔️ ☑️ 🔘 ⚪ ⚫ 🔴 🔵 🔺 🔻 🔸 🔹 🔶 🔷 🔳 🔲 ▪️ ▫️ ◾
    ◽ ◼️ ◻️ ⬛ ⬜ 🔈 🔇 🔉 🔊 🔔 🔕 📣 📢 👁️‍🗨️ 🗨️ 💬 💭 🗯️ ♠️ ♣️ ♥️ ♦️ 🃏 🎴 🀄 ${clocks}`),
  人类: [
    ...list('😀 😬 😁 😂'),
    ...without('😀-😾', '😀 😬 😁 😂 ☠️ 👹 👺'),
    ...without('👋-👄', '🖕 🦴'),
    ...people('👶 👦 👧 👱 👨 🧔 👨‍🦰-👩‍🦲 👴 👵 👨‍⚕️-🧟 🙍-🤷 💆-🕺 👯-🧖'),
    ...list('👭 👫 👬 💏 👩‍❤️‍💋‍👩 👨‍❤️‍💋‍👨 💑 👩‍❤️‍👩 👨‍❤️‍👨 👪 👨‍👩‍👦-👨‍👩‍👧‍👧 👩‍👩‍👦-👩‍👩‍👧‍👧 👨‍👨‍👦-👨‍👨‍👧‍👧'),
    ...list('👩‍👦 👩‍👧 👩‍👧‍👦 👩‍👦‍👦 👩‍👧‍👧 👨‍👦-👨‍👧‍👧'),
    ...list(
      `🧶 🧵 🧥 👚 👕 👖 👔 👗 👙 👘 💄 💋 👣 🥿 👠 👡 👢 👞 👟 🥾 🧦 🧤 🧣 👒 🎩 🧢 ⛑️ 🎓 👑 🎒 🧳 👝 👛 👜 💼 👓 🕶️ 🥽 🥼 💍 🌂`,
    ),
  ],
  动物和自然:
    list(`🐶 🐱 🐭 🐹 🐰 🦊 🐻 🐼 🐨 🐯 🦁 🐮 🐷 🐽 🐸 🐵 🙈 🙉 🙊 🐒 🦍 🐔 🐧 🐦 🐤 🐣 🐥 🦆 🦅 🦉 🦇 🐺 🐗 🐴 🦄 🐝 🐛 🦋 🐌 🐞 🐜 🕷️ 🕸️
    🦂 🦗 🦟 🦠 🐢 🐍 🦎 🦖 🦕 🦀 🦞 🦑 🐙 🦐 🐠 🐟 🐡 🐬 🦈 🐳 🐋 🐊 🐆 🦓 🐅 🐃 🐂 🐄 🦌 🐪 🐫 🦙 🦒 🐘 🦏 🦛 🐐 🐏 🐑 🐎 🐖 🐀 🐁 🐓 🦃 🕊️ 🦢 🦜 🦚 🦘
    🦡 🦝 🐕 🐩 🐈 🐇 🐿️ 🦔 🐾 🦴 🐉 🐲 🌵 🎄 🌲 🌳 🌴 🌱 🌿 ☘️ 🍀 🎍 🎋 🍃 🍂 🍁 🌾 🌺 🌻 🌹 🥀 🌷 🌼 🌸 💐 🍄 🐚 🌎 🌍 🌏 🌕 🌖 🌗 🌘 🌑 🌒 🌓 🌔 🌚 🌝
    🌛 🌜 🌞 🌙 ⭐ 🌟 💫 ✨ ☄️ ☀️ 🌤️ ⛅ 🌥️ 🌦️ ☁️ 🌧️ ⛈️ 🌩️ ⚡ 🔥 💥 ❄️ 🌨️ ⛄ ☃️ 🌬️ 💨 🌪️ 🌫️ ☂️ ☔ 💧 💦 🌊`),
  食物和饮品:
    list(`🍏 🍎 🍐 🍊 🍋 🍌 🍉 🍇 🍓 🍈 🍒 🍑 🥭 🍍 🥥 🥝 🍅 🥑 🍆 🌶️ 🥒 🥦 🥬 🌽 🥕 🥔 🍠 🥜 🌰 🍯 🥐 🍞 🥖 🥯 🥨 🧀 🥚 🍳 🥓 🥩 🥞 🍗 🍖
    🍤 🍔 🍟 🌭 🍕 🥪 🥙 🌮 🌯 🥗 🥘 🥫 🍝 🍜 🍲 🍥 🍣 🍱 🍛 🍙 🍚 🍘 🥟 🍢 🥮 🥠 🍡 🍧 🍨 🍦 🥧 🍰 🧁 🎂 🍮 🍭 🍬 🍫 🍿 🍩 🍪 🥛 🍼 🍵 ☕ 🥤 🍶 🍺 🍻
    🥂 🍷 🥃 🍸 🍹 🍾 🥄 🍴 🍽️ 🥣 🧂 🥡 🥢`),
  活动: [
    ...list('⚽ 🏀 🏈 ⚾ 🥎 🎾 🏐 🏉 🥏 🎱 ⛳'),
    ...people('🏌️ 🏓 🏸 🥅 🏒 🏑 🥍 🏏 🎿 ⛷️ 🏂 🤺 🤼 🤸 🤾 ⛸️ 🥌 🛹 🛷 🏹 🎣 🥊 🥋 🚣 🧗 🏊 🤽 🧘 🏄 🛀 ⛹️ 🏋️ 🚴 🚵 🏇'),
    ...list(`🏆 🎽 🏅 🎖️ 🥇 🥈 🥉 🎗️ 🏵️ 🎫 🎟️ 🎭 🎨 🎪`),
    ...people('🤹'),
    ...list('🎤 🎧 🎼 🎵 🎶 🎹 🥁 🎷 🎺 🎸 🎻 🎬 🎮 🎯 🎲 ♟️ 🎰 🧩 🎳'),
  ],
  旅游和地点:
    list(`🚗 🚕 🚙 🚌 🚎 🏎️ 🚓 🚑 🚒 🚐 🚚 🚛 🚜 🛴 🏍️ 🚲 🛵 🚨 🚔 🚍 🚘 🚖 🚡 🚠 🚟 🚃 🚋 🚝 🚄 🚅 🚈 🚞 🚂 🚆 🚇 🚊 🚉 🚁 🛩️ ✈️ 🛫 🛬
    ⛵ 🛥️ 🚤 ⛴️ 🛳️ 🚀 🛰️ 🛸 💺 🛶 ⚓ 🚧 ⛽ 🚏 🚦 🚥 🏁 🚢 🎡 🎢 🎠 🏗️ 🌁 🗼 🏭 ⛲ 🎑 ⛰️ 🏔️ 🗻 🌋 🗾 🏕️ ⛺ 🏞️ 🛣️ 🛤️ 🌅 🌄 🏜️ 🏖️ 🏝️ 🌇 🌆 🏙️ 🌃 🌉 🌌 🌠
    🎇 🎆 🌈 🏘️ 🏰 🏯 🏟️ 🗽 🏠 🏡 🏚️ 🏢 🏬 🏣 🏤 🏥 🏦 🏨 🏪 🏫 🏩 💒 🏛️ ⛪ 🕌 🕍 🕋 ⛩️`),
  物件: list(`⌚ 📱 📲 💻 ⌨️ 🖥️ 🖨️ 🖱️ 🖲️ 🕹️ 🗜️ 💽 💾 💿 📀 📼 📷 📸 📹 🎥 📽️ 🎞️ 📞 ☎️ 📟 📠 📺 📻 🎙️ 🎚️ 🎛️ 🧭 ⏱️ ⏲️ ⏰ 🕰️ ⏳ ⌛ 📡 🔋 🔌 💡 🔦 🕯️
    🧯 🗑️ 🛢️ 🧮 💸 💵 💴 💶 💷 💰 💳 💎 ⚖️ 🧰 🔧 🔨 ⚒️ 🛠️ ⛏️ 🔩 ⚙️ 🧱 ⛓️ 🧲 🔫 💣 🧨 🔪 🗡️ ⚔️ 🛡️ 🚬 ☠️ ⚰️ ⚱️ 🏺 🔮 📿 🧿 💈 ⚗️ 🔭 🔬 🕳️ 💊 💉 ⚕️ 🧬 🧫 🧪 🌡️ 🧹
    🧷 🧺 🧻 🏷️ 🔖 🚽 🚿 🛁 🧼 🧽 🧴 🔑 🗝️ 🛋️ 🛌 🛏️ 🚪 🧸 🛎️ 🖼️ 🗺️ ⛱️ 🗿 🛍️ 🛒 🎈 🎏 🎀 🎁 🎊 🎉 🎎 🎐 🎃 🏮 🧧 ✉️ 📩 📨 📧 💌 📮 📪 📫 📬 📭 📦 📯 📥 📤 📜 📃 📑 🧾
    📊 📈 📉 📄 📅 📆 🗓️ 📇 🗃️ 🗳️ 🗄️ 📋 🗒️ 📁 📂 🗂️ 🗞️ 📰 📓 📕 📗 📘 📙 📔 📒 📚 📖 🔗 📎 🖇️ ✂️ 📐 📏 📌 📍 🚩 🎌 🏳️ 🏴 🔐 🔒 🔓 🔏 🖊️ 🖋️ ✒️ 📝 ✏️ 🖍️ 🖌️ 🔍 🔎`),
}

const flagName = emoji => known.get(emoji).replace('flag_', '')
/** Flags of uninhabited places, and those that equal another flag. */
const uninhabited = list('🇦🇨 🇧🇻 🇨🇵 🇪🇦 🇩🇬 🇭🇲 🇸🇯 🇹🇦 🇲🇫 🇺🇲')
/**
 * Country flags are pairs of regional indicators, so the first character is enough to tell them.
 * They are sorted by English name, not by country code.
 */
const countries = inOrder
  .filter(emoji => /^[\u{1f1e6}-\u{1f1ff}]/u.test(emoji) && emoji !== '🇺🇳' && !uninhabited.includes(emoji))
  .sort((one, other) => (flagName(one) < flagName(other) ? -1 : 1))
/**
 * The place just after 🇬🇧, where the flags of its parts are put in. Those are a black flag with
 * tag characters, closed by U+E007F, so the filter above doesn't catch them.
 */
const britain = countries.indexOf('🇬🇧') + 1
categories.旗帜 = [
  ...countries.slice(0, britain),
  ...inOrder.filter(emoji => emoji.includes('\u{e007f}')),
  ...countries.slice(britain),
  ...list('🇺🇳 🏴‍☠️'),
]

/** Common names where Unicode's are longer. */
const usual = new Map(
  `💯 100,🔢 1234,❤️ heart,🧡 orange heart,❣️ heavy heart exclamation,💓 heartbeat,💗 heartpulse,💘 cupid,
  💝 gift heart,💟 heart decoration,♥️ hearts,♠️ spades,♣️ clubs,♦️ diamonds,🃏 black joker,🀄 mahjong,🕉️ om,
  🛐 place of worship,🆔 ID,🉑 accept,🈶 u6709,🈚 u7121,🈸 u7533,🈺 u55b6,🈷️ u6708,🉐 advantage,㊙️ secret,㊗️ congratulations,
  🈴 u5408,🈵 u6e80,🈹 u5272,🈲 u7981,🈳 u7a7a,🈯 u6307,🈂️ sa,🈁 koko,🅰️ a,🅱️ B,🆎 ab,🆑 cl,🅾️ o,🆘 sos,🆚 vs,🆖 ng,🆗 确定,
  🆙 up,🆒 cool,🆕 new,🆓 free,🅿️ parking,Ⓜ️ m,🔣 符号,🔤 abc,🔡 abcd,🔠 capital abcd,🔝 上方对齐,🔚 end,🔙 back,🔛 on,🔜 soon,
  0️⃣ zero,1️⃣ one,2️⃣ two,3️⃣ three,4️⃣ four,5️⃣ five,6️⃣ six,7️⃣ seven,8️⃣ eight,9️⃣ nine,🔟 keycap ten,#️⃣ hash,*️⃣ asterisk,
  ❌ x,⭕ o circle,💢 anger,❗ exclamation,❕ grey exclamation,❓ question,❔ grey question,‼️ bangbang,⁉️ interrobang,
  ♻️ recycle,✅ white check mark,☑️ ballot box with check,✔️ heavy check mark,♨️ hotsprings,🚷 no pedestrians,🔞 underage,
  💤 zzz,🌀 cyclone,🏧 atm,🚾 wc,♿ wheelchair,🚹 mens,🚺 womens,🚻 restroom,🚼 baby symbol,🔈 speaker,🔇 mute,🔉 sound,
  🔊 loud sound,🔕 no bell,📣 mega,📢 loudspeaker,💭 thought balloon,💬 speech balloon,™️ tm,
  😀 grinning,😬 grimacing,😁 grin,😂 joy,😃 smiley,😄 smile,😆 laughing,😅 sweat smile,🤣 rofl,😊 blush,😇 innocent,
  😉 wink,😌 relieved,😍 heart eyes,😘 kissing heart,😋 yum,😜 stuck out tongue winking eye,😛 stuck out tongue,
  😝 stuck out tongue closed eyes,😎 sunglasses,🤩 star struck,😏 smirk,😒 unamused,😞 disappointed,😔 pensive,😟 worried,
  😣 persevere,😖 confounded,😫 tired,😩 weary,😢 cry,😭 sob,😤 triumph,😡 rage,😱 scream,😨 fearful,😰 cold sweat,
  😥 disappointed relieved,😓 sweat,🤗 hugs,🤔 thinking,🤫 shushing,😶 no mouth,😵 dizzy face,😷 mask,🤒 face with thermometer,
  😈 smiling imp,👿 imp,💩 poop,👽 alien,👾 space invader,😻 heart eyes cat,😹 joy cat,😽 kissing cat,
  👍 +1,👎 -1,👌 ok hand,👊 facepunch,✊ fist,✌️ v,👋 wave,✋ raised hand,👏 clap,🙌 raised hands,🙏 pray,💪 muscle,
  👆 point up 2,☝️ point up,👇 point down,👈 point left,👉 point right,🤘 metal,👄 lips,👅 tongue,
  👪 family,💏 couplekiss,💑 couple with heart,👭 two women holding hands,👫 couple,👬 two men holding hands,
  👙 bikini,👔 necktie,👗 dress,👓 eyeglasses,🕶️ dark sunglasses,👛 purse,🎒 school satchel,🎓 mortar board,💍 ring,
  🌂 closed umbrella,🐶 dog,🐱 cat,🐭 mouse,🐰 rabbit,🐯 tiger,🐮 cow,🐷 pig,🐵 monkey face,🐴 horse,🐲 dragon face,🐕 dog2,
  🐈 cat2,🐁 mouse2,🐇 rabbit2,🐅 tiger2,🐄 cow2,🐖 pig2,🐎 racehorse,🙈 see no evil,🙉 hear no evil,🙊 speak no evil,
  🐝 bee,🐞 beetle,🐚 shell,🦖 t rex,🌲 evergreen tree,🍀 four leaf clover,🌏 earth asia,🌍 earth africa,🌎 earth americas,
  ⚡ zap,🔥 fire,💥 boom,💦 sweat drops,🌊 ocean,☔ umbrella with rain,🍏 green apple,🍎 apple,🍐 pear,🌽 corn,🍞 bread,
  🍜 ramen,🍚 rice,🍰 cake,🎂 birthday,🍫 chocolate bar,☕ coffee,🍵 tea,🍺 beer,🍻 beers,🥡 takeout box,🥢 chopsticks,
  ⚽ soccer,🏀 basketball,🏈 football,🎱 8ball,🧩 jigsaw,🎳 bowling,🎯 dart,🎨 art,🥇 1st place medal,
  🚗 red car,🚕 taxi,🚙 blue car,🚒 fire engine,🚲 bike,⚓ 锚点,🕋 kaaba,⛩️ shinto shrine,🌃 night with stars,
  ⌚ watch,📱 iphone,📲 calling,💻 computer,☎️ phone,📺 tv,💡 bulb,💰 moneybag,💎 gem,🔫 gun,🎏 旗帜,🎁 gift,🎉 tada,🎃 jack o lantern,
  📧 e mail,✉️ envelope,📝 memo,📌 pushpin,🔍 mag,🔎 mag right,🏴‍☠️ pirate flag,
  🇨🇳 cn,🇯🇵 jp,🇰🇷 kr,🇬🇧 uk,🇺🇸 us,🇷🇺 ru,🇩🇪 de,🇫🇷 fr,🇪🇸 es,🇮🇹 it,🇪🇺 eu,🇻🇮 us virgin islands`
    .split(',')
    .map(entry => entry.trim().split(/ (.*)/))
    .map(([emoji, label]) => [bare(emoji), label]),
)
/**
 * Compares strings, which works because all clock faces share their first UTF-16 unit.
 */
const isClock = emoji => emoji >= '\u{1f550}' && emoji <= '\u{1f567}'
/**
 * A name from `usual` wins, then the clocks, then the slug of the data.
 */
function labelOf(emoji) {
  const name = usual.get(bare(emoji))
  if (name) return name
  if (isClock(emoji)) {
    // Places 0 to 11 are full hours and 12 to 23 half hours: 0 gives clock1, 11 clock12, 12
    // clock130 and 23 clock1230.
    const place = emoji.codePointAt(0) - 0x1f550
    return `clock${(place % 12) + 1}${place < 12 ? '' : '30'}`
  }
  // The neutral form replaces one of the pair and takes its name.
  const gendered = drawnAsWoman.includes(emoji) ? WOMAN : MAN
  const slug = (!both.includes(emoji) && known.get(emoji + gendered)) || known.get(emoji)
  // `_face` stays after "moon", since 🌚 would otherwise have the same name as 🌑.
  return slug.replace(/^flag_|(?<!moon)_face$|_(?:sign|symbol)$/g, '').replaceAll('_', ' ')
}

/** Groups whose emoji are drawn in colour without a variation selector. */
const plain = ['人类', '食物和饮品', '活动', '物件']
/**
 * The comparison with U+1F000 keeps the selector on older symbols such as ✂️, even in these
 * groups.
 */
const isPlain = (emoji, category) => emoji === '⛩️' || (plain.includes(category) && emoji > '\u{1f000}')
const rows = Object.entries(categories).map(([category, items]) => ({
  category,
  items: items.map(
    emoji => `${[...emoji].length === 2 && isPlain(emoji, category) ? bare(emoji) : emoji} ${labelOf(emoji)}`,
  ),
}))

const entries = rows.flatMap(({ items }) => items)
// Checks the emoji first, then the labels: both must be unique across all categories. It runs
// before the file is written, so a failure leaves the old table as it was.
for (const part of [entry => entry.split(' ', 1)[0], entry => entry.replace(/^\S+ /, '')]) {
  const parts = entries.map(part)
  // `indexOf` finds the first occurrence, so only the repeats are left to report.
  const twice = parts.filter((each, place) => parts.indexOf(each) !== place)
  if (twice.length > 0) throw new Error(`Twice: ${twice.join(', ')}`)
}
// One string for each category, such as `😀 grinning|😬 grimacing`. A label therefore can't contain
// a `|`, and the first space ends the emoji. The path starts from this module, so the working
// directory doesn't matter.
writeFileSync(
  new URL('../ui/console/rich-text/emoji/emoji-rows.json', import.meta.url),
  `${JSON.stringify(Object.fromEntries(rows.map(({ category, items }) => [category, items.join('|')])), null, 2)}\n`,
)
