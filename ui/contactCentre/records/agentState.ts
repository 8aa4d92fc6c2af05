// Whether an agent takes conversations.
export { AgentState } from '#ui/contactCentre/omni.wire.ts'
