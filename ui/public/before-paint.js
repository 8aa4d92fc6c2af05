// Runs before anything else of a page: colours the window as the saved theme will, so that nothing flashes.
try {
  const theme = localStorage.getItem('settings-theme') ?? 'System Settings'
  const systemIsDark = matchMedia('(prefers-color-scheme: dark)').matches
  const colour =
    theme === 'Navy Blue'
      ? '#263c4a'
      : theme === 'Dark' || (theme === 'System Settings' && systemIsDark)
        ? '#1e2125'
        : ''
  document.documentElement.style.backgroundColor = colour
} catch {
  // Without the storage the page starts in its own colour.
}
