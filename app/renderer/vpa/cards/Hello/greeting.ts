const greetings = {
  zhs: ['凌晨好', '上午好', '下午好', '晚上好'],
  zht: ['淩晨好', '上午好', '下午好', '晚上好'],
  en: ['Good night', 'Good morning', 'Good afternoon', 'Good evening'],
  fr: ['Bonne nuit', 'Bonjour', 'Bonne après-midi', 'Bonsoir'],
} as const

/** By the hour. What an assistant says of itself stands in `v2/Hi.vue`. */
export const getGreeting = (language: string, hour = new Date().getHours()): string =>
  (greetings[language as keyof typeof greetings] ?? greetings.en)[Math.floor(hour / 6)]!
