/**
 * A section's title as a second-level heading, with a muted introductory paragraph below it.
 */
export function SectionHeading({ title, intro }: { readonly title: string; readonly intro: string }) {
  return (
    <div className="grid gap-tight">
      <h2 className="text-lg font-title">{title}</h2>
      <p className="text-muted-foreground">{intro}</p>
    </div>
  );
}
