import { StaffSwitchView } from "#ui/features/staff-switch/StaffSwitchView.tsx";
import { useStaffSwitch } from "#ui/features/staff-switch/useStaffSwitch.ts";

/** Hands the till to a colleague without signing out. Render it to open it. */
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
