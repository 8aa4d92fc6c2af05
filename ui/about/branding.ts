// The brand edition's name, as every text and title shows it.
export const Branding = { APP_NAME: 'Varnok Zave' }
