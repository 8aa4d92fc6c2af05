// For the pages beside the main one: gives the body the class of the saved theme before anything of the page is drawn.
try {
  const classes = { Dark: 'theme-dark', 'Navy Blue': 'theme-navyBlue', Light: 'theme-default-light' }
  const systemIsDark = matchMedia('(prefers-color-scheme: dark)').matches
  const theme = localStorage.getItem('settings-theme') ?? ''
  document.body.classList.add(
    localStorage.getItem('settings-resolved-theme') ||
      (Object.hasOwn(classes, theme) ? classes[theme] : systemIsDark ? 'theme-dark' : 'theme-default-light'),
  )
} catch {
  // The page then starts without a look and gets one from its own code.
}
