/*
 * Joins the customer search state to the view that draws it.
 */
import { CustomerListView } from "#ui/screens/customers/CustomerListView.tsx";
import { useCustomerList } from "#ui/screens/customers/useCustomerList.ts";

export const CustomersScreen = () => <CustomerListView {...useCustomerList()} />;
