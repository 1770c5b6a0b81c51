import { openProjectFor, roleIn } from '../organisation/projects.ts';
import { isMember, teamOf, teamsOf } from '../organisation/teams.ts';
import { refuse } from '../request.ts';
import { fullName, people, type Person } from '../world.ts';
import { inheritedTeam, projectOf, teamOfTask, type TaskRow } from './tasks.ts';

type Place = Partial<Pick<TaskRow, 'project_id' | 'team_id' | 'assigned_to_user_id'>>;

/** A shared task can be given to anybody it is shared with, a personal one to its owner. */
function canHold(task: TaskRow, person: Person): boolean {
	const team = teamOfTask(task);
	if (team) return isMember(person, team);
	const project = projectOf(task);
	return task.user_id === person.id || (project && roleIn(project, person)) !== undefined;
}

function assign(by: Person, task: TaskRow, id: number | null) {
	const person = id === null ? null : (people.get(id) ?? refuse(404, 'No such person'));
	if (person && !canHold(task, person)) {
		if (inheritedTeam(task)) refuse(409, `${fullName(person)} is not in the team of this project`);
		const shared = teamsOf(by).find((team) => isMember(person, team));
		if (!shared) return refuse(409, `${fullName(person)} is in none of your teams`);
		task.team_id = shared.id;
	}
	task.assigned_to_user_id = id;
}

/** Moves a task between projects, teams and people. What is sent unchanged changes nothing. */
export function move(
	by: Person,
	task: TaskRow,
	{ project_id, team_id, assigned_to_user_id }: Place
) {
	if (project_id !== undefined && project_id !== task.project_id) {
		if (project_id !== null) openProjectFor(by, project_id);
		// Who leaves a project stays among the same people
		task.team_id = teamOfTask(task)?.id ?? null;
		task.project_id = project_id;
	} else if (team_id !== undefined && team_id !== (teamOfTask(task)?.id ?? null)) {
		if (inheritedTeam(task)) refuse(409, 'This task is shared with the team of its project');
		if (team_id !== null) teamOf(by, team_id);
		task.team_id = team_id;
	}
	if (assigned_to_user_id !== undefined && assigned_to_user_id !== task.assigned_to_user_id)
		assign(by, task, assigned_to_user_id);

	const holder = people.get(task.assigned_to_user_id ?? 0);
	if (holder && !canHold(task, holder)) task.assigned_to_user_id = null;
}
