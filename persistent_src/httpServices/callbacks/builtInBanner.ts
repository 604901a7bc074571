const texts = { en: 'All your applications in one place', other: '所有应用，尽在一处' }

const drawing = (text: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="808" height="144" viewBox="0 0 808 144">
<rect width="808" height="144" fill="#eceef2"/>
<g fill="#d9363e"><rect x="604" y="36" width="32" height="32" rx="8"/>
<rect x="644" y="36" width="32" height="32" rx="8" opacity=".7"/>
<rect x="604" y="76" width="32" height="32" rx="8" opacity=".7"/>
<rect x="644" y="76" width="32" height="32" rx="8" opacity=".4"/></g>
<text x="48" y="82" font-family="sans-serif" font-size="28" font-weight="600" fill="#1d2129">${text}</text>
</svg>`

/** The address of the banner that stands where the tenant has none; English for the language id "en". */
export const builtInBanner = (language?: string) =>
  `data:image/svg+xml,${encodeURIComponent(drawing(language === 'en' ? texts.en : texts.other))}`
