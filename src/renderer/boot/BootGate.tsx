import { type ReactNode, useEffect, useState } from "react";
import { log } from "#bridge/page/client.ts";
import { BootContext, type BootValue } from "#ui/boot/boot-value.ts";
import { BootScreen } from "#ui/boot/BootScreen.tsx";
import { StartupFailed } from "#ui/boot/StartupFailed.tsx";
import { classifyFailure, type StartupFailure } from "#ui/db/open/startup-failure.ts";

/** Renders its children only once the database is open and the host has replied. */
export function BootGate({
  booting,
  children,
}: {
  readonly booting: Promise<BootValue>;
  readonly children: ReactNode;
}) {
  const [value, setValue] = useState<BootValue>();
  const [failure, setFailure] = useState<StartupFailure>();

  useEffect(() => {
    let isGone = false;
    booting.then(
      (booted) => {
        if (!isGone) setValue(booted);
      },
      (error: unknown) => {
        if (isGone) return;
        const classified = classifyFailure(error);
        const { code, collection, message } = classified;
        log.error("boot", "startup failed", { code, ...(collection && { collection }), message });
        setFailure(classified);
      },
    );
    return () => {
      isGone = true;
    };
  }, [booting]);

  if (failure) return <StartupFailed failure={failure} />;
  return value ? <BootContext value={value}>{children}</BootContext> : <BootScreen />;
}
