// The look of the few pages that the company's servers show themselves.

export const escape = (text: string) =>
  text.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`)

export const plainPage = (title: string, body: string) =>
  new Response(
    `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${title}</title>
<style>
  body { max-width: 26rem; margin: 3rem auto; padding: 0 1rem; font: 15px/1.5 system-ui, sans-serif; color: #1c2a22 }
  h1 { display: flex; align-items: center; gap: .5rem; font-size: 1.4rem }
  svg { width: 1.6rem }
  form { display: grid; gap: .4rem }
  button { display: flex; justify-content: space-between; gap: 1rem; padding: .6rem .8rem; border: 1px solid #cbd5ce;
    border-radius: .4rem; background: #fff; color: inherit; font: inherit; text-align: start }
  button:hover { background: #eef5f0 }
  small { color: #5b6b61 }
</style>
${body}
</html>`,
    { headers: { 'Content-Type': 'text/html; charset=utf-8' } },
  )
