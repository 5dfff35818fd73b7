import { createApp } from 'vue'
import './styles/tokens.css'
import './styles/base.css'
import App from './App.vue'
import { firstTexts, startApp } from './appController'
import { reportException } from './core/errorReporter'
import { router } from './core/router'

const app = createApp(App)
app.config.errorHandler = reportException
startApp()
app.use(router)
await firstTexts()
app.mount('#app')
