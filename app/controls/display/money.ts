import * as model from '../../../model/money'
import { userService } from '../../core/user/userService'

/** Amounts as text, in the user's currency; templates that use them redraw when it changes. Amounts on their own: <Money>. */
export const money = (amount: model.Amount, options?: model.MoneyOptions) =>
  model.floatToMoney(amount, userService.getCurrency(), options)

/** The same, and nothing where there is no amount yet. */
export const moneyNotNull = (amount: model.Amount) => (amount === null || amount === undefined ? '' : money(amount))
