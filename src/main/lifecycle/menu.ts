import type { MenuDefinition, Shell } from "#main/shell/shell.ts";

export function template(isDevServer: boolean): readonly MenuDefinition[] {
  return [
    { label: "File", items: ["quit"] },
    { label: "Edit", items: ["undo", "redo", "separator", "cut", "copy", "paste", "selectAll"] },
    {
      label: "View",
      items: [...(isDevServer ? (["reload", "forceReload", "separator"] as const) : []), "toggleDevTools"],
    },
  ];
}

export const applyApplicationMenu = (shell: Shell, isDevServer: boolean) => shell.setMenu(template(isDevServer));
