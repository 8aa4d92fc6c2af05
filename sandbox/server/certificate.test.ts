// What a client needs of the certificate: the names that it is for, and the hash by which it is accepted.
import { createHash, X509Certificate } from 'node:crypto'
import { expect, test } from 'vitest'
import { makeCertificate } from './certificate.ts'

test('the certificate is for every name of the PBX and known by its public key', async () => {
  const { cert, hash } = await makeCertificate('larkfield.test')
  const certificate = new X509Certificate(cert)
  for (const name of ['larkfield.test', 'pbx.larkfield.test', 'localhost', 'pbx.localhost'])
    expect(certificate.checkHost(name), name).toBeDefined()
  expect(certificate.checkIP('127.0.0.1')).toBeDefined()
  const key = certificate.publicKey.export({ type: 'spki', format: 'der' })
  expect(hash).toBe(createHash('sha256').update(key).digest('base64'))
})
