// `autoUpdater`: the system's own way of replacing a program. One that runs here isn't installed, so nothing ever starts it.
import { EventEmitter } from 'node:events'

export const autoUpdater = new EventEmitter<{ 'before-quit-for-update': [] }>()
