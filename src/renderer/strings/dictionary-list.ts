// Every dictionary, in alphabetical order. One line here puts its texts into all three languages.
export { alerts } from "#ui/strings/dictionaries/alerts.ts";
export { attendance } from "#ui/strings/dictionaries/attendance.ts";
export { backup } from "#ui/strings/dictionaries/backup.ts";
export { cloth } from "#ui/strings/dictionaries/cloth.ts";
export { controls } from "#ui/strings/dictionaries/controls.ts";
export { crm } from "#ui/strings/dictionaries/crm.ts";
export { customers } from "#ui/strings/dictionaries/customers.ts";
export { failures } from "#ui/strings/dictionaries/failures.ts";
export { faultFix } from "#ui/strings/dictionaries/fault-fix.ts";
export { fiscal } from "#ui/strings/dictionaries/fiscal.ts";
export { frame } from "#ui/strings/dictionaries/frame.ts";
export { garmentDesign } from "#ui/strings/dictionaries/garment-design.ts";
<<<<<<< HEAD
export { garmentForm } from "#ui/strings/dictionaries/garment-form.ts";
=======
export { goods } from "#ui/strings/dictionaries/goods.ts";
>>>>>>> 3e1a5c2 (Goods by length, other branches' stock, the variant grid, ticket lines and the approval of an over-sale)
export { moneyInput } from "#ui/strings/dictionaries/money-input.ts";
export { orders } from "#ui/strings/dictionaries/orders.ts";
export { payments } from "#ui/strings/dictionaries/payments.ts";
export { profiles } from "#ui/strings/dictionaries/profiles.ts";
export { returns } from "#ui/strings/dictionaries/returns.ts";
export { signIn } from "#ui/strings/dictionaries/sign-in.ts";
export { staffPay } from "#ui/strings/dictionaries/staff-pay.ts";
export { staffSwitch } from "#ui/strings/dictionaries/staff-switch.ts";
export { statuses } from "#ui/strings/dictionaries/statuses.ts";
export { sync } from "#ui/strings/dictionaries/sync.ts";
export { tappeDesign } from "#ui/strings/dictionaries/tappe-design.ts";
export { trials } from "#ui/strings/dictionaries/trials.ts";
export { workshop } from "#ui/strings/dictionaries/workshop.ts";
