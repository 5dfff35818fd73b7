import * as model from '../../../model/money'
import { userService } from '../../core/user/userService'

/** Returns an amount as text in the user's currency. Templates update when the currency changes. For a single amount, use <Money>. */
export const money = (amount: model.Amount, options?: model.MoneyOptions) =>
  model.floatToMoney(amount, userService.getCurrency(), options)

/** Like money(), but returns an empty text if there is no amount. */
export const moneyNotNull = (amount: model.Amount) => (amount === null || amount === undefined ? '' : money(amount))
