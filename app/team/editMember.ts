import type { TeamMember } from '../../model/team'
import { askDialog } from '../core/dialogs/dialogs'
import { res } from '../core/texts/texts'
import EditMember from './EditMember.vue'
import { memberName } from './teamMembers'

/** Shows a member, or the invitation of a new one; answers whether anything was stored or sent. */
export const showEditTeamMemberPopup = (request: { member: TeamMember, /** Of the member's business. */ isOwner?: boolean }) =>
  askDialog<true>(EditMember, { title: `${res('SETTINGS.ROLEOF')} ${memberName(request.member)}`, props: request })
