import './ui/styles/index.css'
import { mountRenderer } from './shell/mountRenderer'

mountRenderer()
