/** The set without this member, or with it when it was not there. */
export function toggled<Member>(members: ReadonlySet<Member>, member: Member) {
  const result = new Set(members);
  if (!result.delete(member)) result.add(member);
  return result;
}
