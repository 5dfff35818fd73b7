import type { TeamMember } from '../../model/team'
import { askDialog } from '../core/dialogs/dialogs'
import { res } from '../core/texts/texts'
import EditMember from './EditMember.vue'
import { memberName } from './teamMembers'

/** Edits a member, or invites a new one. Returns true if anything was saved or sent. */
export const showEditTeamMemberPopup = (request: { member: TeamMember, /** The user owns the member's business. */ isOwner?: boolean }) =>
  askDialog<true>(EditMember, { title: `${res('SETTINGS.ROLEOF')} ${memberName(request.member)}`, props: request })
