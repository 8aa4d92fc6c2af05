// Times as the meeting server writes them: "2026-03-05 14:30:00", in UTC.

export const readTime = (text: string): number => Date.parse(`${text.replace(' ', 'T')}Z`)

export const writeTime = (time: number): string => new Date(time).toISOString().slice(0, 19).replace('T', ' ')
