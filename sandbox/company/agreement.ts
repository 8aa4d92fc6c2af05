// The end-user agreement of the demo. A shipped program gets its brand's when it is built.
export const demoAgreement = `**This is a demonstration.** Larkfield, its people and its customers are made up, and
its telephone system runs on this computer.

No call, text message or chat leaves it. **Emergency numbers reach nobody.**`
