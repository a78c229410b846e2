import { StaffSwitchView } from "#ui/screens/staff-switch/StaffSwitchView.tsx";
import { useStaffSwitch } from "#ui/screens/staff-switch/useStaffSwitch.ts";

/** Open for as long as it is shown. Hands the till to a colleague without signing out. */
export function SwitchStaffDialog({
  onClose,
  preselectedId,
}: {
  readonly onClose: () => void;
  /** Who is expected to take over; they can still choose someone else. */
  readonly preselectedId?: string;
}) {
  return <StaffSwitchView {...useStaffSwitch(onClose, preselectedId)} />;
}
