// The engines that the page has. A new one is a line here; the main window's page loads this file once.
export {}
